# Sourced by ./play and ./test: installs what is missing and goes to the root of the project.

cd "$(dirname "$(readlink -f "$0")")"

install_missing() {
  local wanted missing=()
  while read -r wanted; do
    [[ $wanted == \#* || -z $wanted ]] && continue
    [[ $(dpkg-query -W -f='${Status}' "$wanted" 2>/dev/null) == "install ok installed" ]] || missing+=("$wanted")
  done < tools/packages.txt
  command -v npm > /dev/null || missing+=(nodejs npm)
  if ((${#missing[@]})); then
    local as_root=()
    ((EUID == 0)) || as_root=(sudo)
    echo "Installing ${missing[*]}"
    "${as_root[@]}" apt-get update -q
    DEBIAN_FRONTEND=noninteractive "${as_root[@]}" apt-get install -yq --no-install-recommends "${missing[@]}"
  fi
  # The icon sets that pictures are drawn from, in pinned versions.
  if [[ ! -d tools/art/node_modules || tools/art/package-lock.json -nt tools/art/node_modules ]]; then
    npm ci --prefix tools/art --no-audit --no-fund
    touch tools/art/node_modules
  fi
}

# build PRESET FOLDER TARGET...
build() {
  local preset=$1 folder=$2
  shift 2
  [[ -f $folder/build.ninja ]] || cmake --preset "$preset"
  # What has been edited since the first build is compiled by itself; see cmake/speed.cmake.
  if [[ $preset == release && -f $folder/begun.stamp ]]; then
    local edited
    edited=$(find src server tests tools/*.cpp -name '*.cpp' -newer "$folder/begun.stamp" | sort)
    [[ $edited == "$(<"$folder/edited.txt")" ]] || echo "$edited" > "$folder/edited.txt"
  fi
  cmake --build "$folder" --target "$@"
}
