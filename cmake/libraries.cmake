# The outside libraries, all from Debian's packages, grouped by the floor that uses them.
find_package(PkgConfig REQUIRED)
find_package(Threads REQUIRED)
find_package(fmt REQUIRED)
find_package(nlohmann_json REQUIRED)
find_package(GTest REQUIRED)
find_package(benchmark REQUIRED)

pkg_check_modules(CORE REQUIRED IMPORTED_TARGET sqlite3 zlib libzip libzstd openssl libsecret-1 icu-i18n icu-uc)
pkg_check_modules(SCENE REQUIRED IMPORTED_TARGET sdl2 SDL2_mixer SDL2_image epoxy freetype2 harfbuzz icu-i18n icu-uc fontconfig
                  libwebp)
pkg_check_modules(NET REQUIRED IMPORTED_TARGET libcurl)
pkg_check_modules(SERVER REQUIRED IMPORTED_TARGET cpp-httplib)
pkg_check_modules(ART REQUIRED IMPORTED_TARGET cairo librsvg-2.0 libwebp)
pkg_check_modules(SOUND REQUIRED IMPORTED_TARGET fluidsynth)

# Some packages pass on the switches that they were built with, which would set our files against the precompiled headers.
foreach(package SCENE SOUND)
  set_target_properties(PkgConfig::${package} PROPERTIES INTERFACE_COMPILE_OPTIONS "")
endforeach()

function(library_group name)
  add_library(lib_${name} INTERFACE)
  target_link_libraries(lib_${name} INTERFACE ${ARGN})
  add_library(lib::${name} ALIAS lib_${name})
endfunction()

library_group(core PkgConfig::CORE fmt::fmt nlohmann_json::nlohmann_json Threads::Threads)
library_group(scene PkgConfig::SCENE)
library_group(net PkgConfig::NET)
# Asio chooses its allocator by what happens to be included before it; without the choice all files agree.
target_compile_definitions(lib_net INTERFACE ASIO_STANDALONE ASIO_NO_DEPRECATED ASIO_DISABLE_STD_ALIGNED_ALLOC)
library_group(server PkgConfig::SERVER)
library_group(art PkgConfig::ART)
library_group(sound PkgConfig::SOUND)
