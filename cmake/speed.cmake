# What keeps the build short: a compiler cache that all checkouts share, precompiled headers, and batches.

find_program(CCACHE ccache)
if(CCACHE)
  # Paths are made relative, so a second checkout finds the objects of the first. A precompiled header holds whole
  # paths and is made by each checkout for itself; the cache goes by the headers in it, which the compiler lists.
  set(CMAKE_CXX_COMPILER_LAUNCHER env CCACHE_BASEDIR=${CMAKE_SOURCE_DIR} CCACHE_NOHASHDIR=1 CCACHE_DEPEND=1
      CCACHE_SLOPPINESS=time_macros CCACHE_PCH_EXTSUM=1 ${CCACHE})
  # Without the header's text beside it, whose path the cache would take as it stands.
  set(CMAKE_CXX_COMPILE_OPTIONS_USE_PCH -Xclang -include-pch -Xclang <PCH_FILE>)
endif()

# An update of the system gives its headers new dates, and older ones than the build has.
list(PREPEND CMAKE_CXX_COMPILE_OPTIONS_CREATE_PCH -Xclang -fno-pch-timestamp)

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

# The files of one folder use the same headers and templates, so eight of them compiled as one take a third of the time.
# No two files of a folder may therefore have a private name in common. A batch falls apart once one of its files is
# listed in edited.txt, which ./play keeps: whoever works on a file waits for that file alone.
set(batch_size 8)
if(VORQUILL_SANITIZE)
  set(batch_size 100) # whole folders, so that the tests meet every name that stands twice
endif()
set(edited_list ${CMAKE_BINARY_DIR}/edited.txt)
if(NOT EXISTS ${edited_list})
  file(TOUCH ${edited_list} ${CMAKE_BINARY_DIR}/begun.stamp)
endif()
set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${edited_list})
file(STRINGS ${edited_list} edited)

# What is compiled for these files of one folder, given by their paths in the project.
function(one_batch result first)
  set(files ${first} ${ARGN})
  list(TRANSFORM files PREPEND ${CMAKE_SOURCE_DIR}/ OUTPUT_VARIABLE singly)
  set(${result} ${singly} PARENT_SCOPE)
  # Relative paths, so that the compiler cache serves every checkout.
  file(RELATIVE_PATH project ${CMAKE_BINARY_DIR}/batches ${CMAKE_SOURCE_DIR})
  set(text "")
  foreach(file IN LISTS files)
    if(NOT ARGN OR file IN_LIST edited)
      return()
    endif()
    string(APPEND text "#include \"${project}${file}\"\n")
  endforeach()
  string(REPLACE / - name ${first})
  file(CONFIGURE OUTPUT ${CMAKE_BINARY_DIR}/batches/${name} CONTENT "${text}")
  set(${result} ${CMAKE_BINARY_DIR}/batches/${name} PARENT_SCOPE)
endfunction()

# in_batches(RESULT SOURCE...) gives what is compiled in place of these sources.
function(in_batches result)
  set(folders "")
  set(compiled "")
  foreach(source IN LISTS ARGN)
    cmake_path(ABSOLUTE_PATH source)
    get_source_file_property(is_special ${source} SKIP_PRECOMPILE_HEADERS)
    if(is_special OR source MATCHES "/server/features/[^/]+$") # each of these is a feature by itself
      list(APPEND compiled ${source})
      continue()
    endif()
    file(RELATIVE_PATH source ${CMAKE_SOURCE_DIR} ${source})
    cmake_path(GET source PARENT_PATH folder)
    list(APPEND folders ${folder})
    list(APPEND in_${folder} ${source})
  endforeach()
  list(REMOVE_DUPLICATES folders)
  foreach(folder IN LISTS folders)
    list(LENGTH in_${folder} count)
    math(EXPR last "${count} - 1")
    math(EXPR even_size "${last} / (${last} / ${batch_size} + 1) + 1")
    foreach(from RANGE 0 ${last} ${even_size})
      list(SUBLIST in_${folder} ${from} ${even_size} files)
      one_batch(batch ${files})
      list(APPEND compiled ${batch})
    endforeach()
  endforeach()
  set(${result} ${compiled} PARENT_SCOPE)
endfunction()

set(standard_headers algorithm any array charconv chrono cmath deque filesystem functional map memory mutex numbers
    numeric optional random set shared_mutex span string thread typeindex unordered_map unordered_set variant vector
    fmt/format.h nlohmann/json.hpp)
