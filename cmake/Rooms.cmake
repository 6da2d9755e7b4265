# A room is one folder of sources built as a static library. Each room links the rooms declared
# before it, so an include that points down the list fails to link as well as to please.
set(KESTROM_ROOMS "" CACHE INTERNAL "rooms declared so far, top floor first")

function(kestrom_room folder)
  cmake_parse_arguments(ROOM "" "" "LINK" ${ARGN})
  file(GLOB sources CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/${folder}/*.cpp
       ${CMAKE_SOURCE_DIR}/${folder}/*.c)
  get_filename_component(name ${folder} NAME)
  if(NOT sources)
    return()
  endif()
  add_library(room_${name} STATIC ${sources})
  target_include_directories(room_${name} PUBLIC ${CMAKE_SOURCE_DIR})
  list(REVERSE KESTROM_ROOMS)
  target_link_libraries(room_${name} PUBLIC ${KESTROM_ROOMS} ${ROOM_LINK})
  list(REVERSE KESTROM_ROOMS)
  set(KESTROM_ROOMS ${KESTROM_ROOMS} room_${name} CACHE INTERNAL "")
endfunction()

# The shared library: every object of every room, with only the marked classes visible.
function(kestrom_library name)
  if(NOT KESTROM_ROOMS)
    return()
  endif()
  file(WRITE ${CMAKE_BINARY_DIR}/empty.cpp "")
  add_library(${name} SHARED ${CMAKE_BINARY_DIR}/empty.cpp)
  target_include_directories(${name} PUBLIC ${CMAKE_SOURCE_DIR})
  target_link_libraries(${name} PRIVATE -Wl,--whole-archive ${KESTROM_ROOMS}
                                        -Wl,--no-whole-archive)
  target_link_options(${name} PRIVATE -Wl,--exclude-libs,ALL)
endfunction()

function(kestrom_examples)
  file(GLOB folders CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/examples/*/main.cpp)
  foreach(main ${folders})
    get_filename_component(folder ${main} DIRECTORY)
    get_filename_component(name ${folder} NAME)
    file(GLOB sources CONFIGURE_DEPENDS ${folder}/*.cpp)
    add_executable(${name} ${sources})
    target_link_libraries(${name} PRIVATE kestrom)
  endforeach()
endfunction()

# One benchmark program a file: bench/decode.cpp becomes bench_decode.
function(kestrom_benches)
  file(GLOB sources CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/bench/*.cpp)
  list(REVERSE KESTROM_ROOMS)
  foreach(source ${sources})
    get_filename_component(name ${source} NAME_WE)
    add_executable(bench_${name} EXCLUDE_FROM_ALL ${source})
    target_link_libraries(bench_${name} PRIVATE ${KESTROM_ROOMS})
  endforeach()
endfunction()
