# A room is one folder of sources built as a static library. Each room links the rooms declared
# before it; tests/check-includes sees to it that no header reaches further.
set(KESTROM_ROOMS "" CACHE INTERNAL "rooms declared so far, foundations first")

function(kestrom_room folder)
  cmake_parse_arguments(ROOM "" "" "LINK" ${ARGN})
  file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/${folder}/*.cpp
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
  # As objects, because what comes out of an archive is hidden: that is for the dependencies.
  set(objects ${KESTROM_ROOMS})
  list(TRANSFORM objects REPLACE "(.+)" "$<TARGET_OBJECTS:\\1>")
  add_library(${name} SHARED ${objects})
  target_include_directories(${name} PUBLIC $<BUILD_INTERFACE:${CMAKE_SOURCE_DIR}>)
  target_link_libraries(${name} PRIVATE ${KESTROM_ROOMS})
  target_link_options(${name} PRIVATE -Wl,--exclude-libs,ALL)
endfunction()

function(kestrom_examples)
  file(GLOB folders CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/examples/*/main.cpp)
  foreach(main ${folders})
    get_filename_component(folder ${main} DIRECTORY)
    get_filename_component(name ${folder} NAME)
    file(GLOB sources CONFIGURE_DEPENDS ${folder}/*.cpp)
    add_executable(${name} ${sources})
    if(name STREQUAL session)
      target_link_libraries(${name} PRIVATE lumbrey)
    else()
      target_link_libraries(${name} PRIVATE kestrom)
    endif()
    if(KESTROM_SANITIZE)  # the tests start it
      target_sources(${name} PRIVATE ${CMAKE_SOURCE_DIR}/tests/support/LeakSuppressions.cpp)
    endif()
  endforeach()
endfunction()

# One benchmark program a file: bench/decode.cpp becomes bench_decode. Those of the editing session
# link what its users do.
function(kestrom_benches)
  file(GLOB sources CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/bench/*.cpp
       ${CMAKE_SOURCE_DIR}/bench/lumbrey/*.cpp)
  list(REVERSE KESTROM_ROOMS)
  foreach(source ${sources})
    get_filename_component(name ${source} NAME_WE)
    add_executable(bench_${name} EXCLUDE_FROM_ALL ${source})
    if(source MATCHES "/lumbrey/")
      target_link_libraries(bench_${name} PRIVATE lumbrey)
    else()
      target_link_libraries(bench_${name} PRIVATE ${KESTROM_ROOMS})
    endif()
    target_compile_definitions(bench_${name} PRIVATE FFMPEG_TOOLS="${FFMPEG_HOME}/bin")
  endforeach()
endfunction()
