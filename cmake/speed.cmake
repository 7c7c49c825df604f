# What keeps the build short: a compiler cache that all checkouts share, and precompiled headers.

find_program(CCACHE ccache)
if(CCACHE)
  # Paths are made relative, so a second checkout finds the objects of the first. A precompiled header holds whole
  # paths and is made by each checkout for itself; the cache goes by the headers in it, which the compiler lists.
  set(CMAKE_CXX_COMPILER_LAUNCHER env CCACHE_BASEDIR=${CMAKE_SOURCE_DIR} CCACHE_NOHASHDIR=1 CCACHE_DEPEND=1
      CCACHE_SLOPPINESS=time_macros CCACHE_PCH_EXTSUM=1 ${CCACHE})
  # Without the header's text beside it, whose path the cache would take as it stands.
  set(CMAKE_CXX_COMPILE_OPTIONS_USE_PCH -Xclang -include-pch -Xclang <PCH_FILE>)
endif()

# precompiled(NAME SEES t... HEADERS h... [OPTIONS o...]) compiles headers once for all who say uses(TARGET NAME).
# Only what nearly all of these include anyway belongs into it: they are all built anew when one of them changes.
function(precompiled name)
  cmake_parse_arguments(PCH "" "" "SEES;HEADERS;OPTIONS" ${ARGN})
  set(target precompiled-${name})
  file(CONFIGURE OUTPUT ${CMAKE_BINARY_DIR}/${target}.cpp CONTENT "")
  add_library(${target} OBJECT EXCLUDE_FROM_ALL ${CMAKE_BINARY_DIR}/${target}.cpp)
  target_link_libraries(${target} PRIVATE ${PCH_SEES})
  target_compile_options(${target} PRIVATE ${PCH_OPTIONS})
  list(TRANSFORM PCH_HEADERS REPLACE "(.+)" "<\\1>")
  target_precompile_headers(${target} PRIVATE ${PCH_HEADERS})
  set_target_properties(${target} PROPERTIES OPTIONS "${PCH_OPTIONS}")
  file(CONFIGURE OUTPUT ${CMAKE_CURRENT_BINARY_DIR}/CMakeFiles/${target}.dir/cmake_pch.hxx.pch.sum CONTENT ${name})
endfunction()

function(uses target name)
  get_target_property(options precompiled-${name} OPTIONS)
  if(options)
    target_compile_options(${target} PRIVATE ${options})
  endif()
  target_precompile_headers(${target} REUSE_FROM precompiled-${name})
endfunction()

set(standard_headers algorithm any array charconv chrono cmath deque filesystem functional map memory mutex numbers
    numeric optional random set shared_mutex span string thread typeindex unordered_map unordered_set variant vector
    fmt/format.h nlohmann/json.hpp)
