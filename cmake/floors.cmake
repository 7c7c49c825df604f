# keep_link(TO PLACE) makes PLACE a link. One that is right already stays, and another is replaced in one step, since a game
# may be reading through it.
function(keep_link to place)
  if(IS_SYMLINK ${place})
    file(READ_SYMLINK ${place} now)
    if(now STREQUAL to)
      return()
    endif()
  endif()
  file(CREATE_LINK ${to} ${place}.new SYMBOLIC)
  file(RENAME ${place}.new ${place})
endfunction()

# floor(NAME ...) makes one floor of the house: a library whose sources can include only what lies below them.
#
# Headers are included by their path under src ("core/clock.h"). Each floor has an include root of its own that
# holds links to its folders and nothing else, so a header of an upper floor isn't found from a lower one.
#
#   FOLDERS f...        the folders src/f belong to the floor
#   FEATURE_FOLDER f    the folders src/features/<name>/f of all features belong to it
#   ROOT f              the folder f beside src belongs to it
#   SEES t...           the floors and libraries below
#   USES p              its precompiled headers
function(floor name)
  cmake_parse_arguments(FLOOR "" "FEATURE_FOLDER;ROOT;USES" "FOLDERS;SEES" ${ARGN})
  set(folders "")
  foreach(folder IN LISTS FLOOR_FOLDERS)
    list(APPEND folders "src/${folder}|${folder}")
  endforeach()
  if(FLOOR_FEATURE_FOLDER)
    file(GLOB found CONFIGURE_DEPENDS LIST_DIRECTORIES true RELATIVE ${CMAKE_SOURCE_DIR}/src/features
         ${CMAKE_SOURCE_DIR}/src/features/*/${FLOOR_FEATURE_FOLDER})
    foreach(folder IN LISTS found)
      list(APPEND folders "src/features/${folder}|${folder}")
    endforeach()
  endif()
  if(FLOOR_ROOT)
    list(APPEND folders "${FLOOR_ROOT}|${FLOOR_ROOT}")
  endif()

  set(root ${CMAKE_BINARY_DIR}/floors/${name})
  file(MAKE_DIRECTORY ${root})
  set(sources "")
  foreach(pair IN LISTS folders)
    string(REPLACE "|" ";" pair "${pair}")
    list(GET pair 0 place)
    list(GET pair 1 link)
    cmake_path(GET link PARENT_PATH parent)
    if(parent)
      file(MAKE_DIRECTORY ${root}/${parent})
    endif()
    keep_link(${CMAKE_SOURCE_DIR}/${place} ${root}/${link})
    # Relative paths, for the project itself may lie in a folder called main.
    file(GLOB_RECURSE found CONFIGURE_DEPENDS RELATIVE ${CMAKE_SOURCE_DIR} ${CMAKE_SOURCE_DIR}/${place}/*.cpp)
    list(FILTER found EXCLUDE REGEX "/main/")
    list(APPEND sources ${found})
  endforeach()

  in_batches(sources ${sources})
  add_library(${name} ${sources})
  set_target_properties(${name} PROPERTIES DEFINE_SYMBOL "") # the precompiled headers don't know it
  target_include_directories(${name} PUBLIC ${root})
  target_link_libraries(${name} PUBLIC ${FLOOR_SEES})
  uses(${name} ${FLOOR_USES})
endfunction()

# program(NAME USES p SEES t... SOURCES f...) makes a program on top of some floors.
function(program name)
  cmake_parse_arguments(PROGRAM "" "USES" "SEES;SOURCES" ${ARGN})
  in_batches(sources ${PROGRAM_SOURCES})
  add_executable(${name} ${sources})
  target_link_libraries(${name} PRIVATE ${PROGRAM_SEES})
  # Of all copies of a template the linker keeps the first, which shall not be one of an unoptimised floor.
  if(NOT BUILD_SHARED_LIBS)
    target_link_options(${name} PRIVATE "LINKER:--whole-archive,$<TARGET_FILE:core>,--no-whole-archive")
  endif()
  uses(${name} ${PROGRAM_USES})
endfunction()
