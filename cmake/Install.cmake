# `cmake --install build` puts the libraries, the headers that its users call and the pictures it
# brings along in place; find_package(Kestrom) and pkg-config find them.
include(CMakePackageConfigHelpers)

set_target_properties(kestrom lumbrey PROPERTIES VERSION ${PROJECT_VERSION}
                                                 SOVERSION ${PROJECT_VERSION_MAJOR})

set(list cmake/public-headers.txt)
set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${list})
file(STRINGS ${list} public REGEX "^[^#]")

# A host has the standard library and the public headers; OpenCV, too, if it has a cv::Mat to give.
foreach(header ${public})
  file(STRINGS ${header} includes REGEX "^#include ")
  list(TRANSFORM includes REPLACE "^#include \"?(<[^>]+>|[^\"]+).*" "\\1")
  foreach(include ${includes})
    if(NOT include IN_LIST public AND NOT include MATCHES "^<([a-z_]+|opencv2/core.hpp)>$")
      message(SEND_ERROR "${header} is public but includes ${include}, which hosts don't have: "
                         "only declare what it needs from there, or see ${list}")
    endif()
  endforeach()
  get_filename_component(folder ${header} DIRECTORY)
  install(FILES ${header} DESTINATION include/kestrom/${folder})
endforeach()

file(GLOB_RECURSE inner RELATIVE ${CMAKE_SOURCE_DIR} platform/*.h kestrom/*.h lumbrey/*.h)
list(REMOVE_ITEM inner ${public})
foreach(header ${inner})
  file(STRINGS ${header} marked REGEX "(KESTROM|PLATFORM|LUMBREY)_API" LIMIT_COUNT 1)
  if(marked)
    message(SEND_ERROR "${header} exports something but isn't in ${list}")
  endif()
endforeach()

target_include_directories(kestrom INTERFACE
  $<INSTALL_INTERFACE:include/kestrom>)
target_compile_features(kestrom INTERFACE cxx_std_20)
install(TARGETS kestrom lumbrey EXPORT Kestrom DESTINATION lib)
install(DIRECTORY ${CMAKE_BINARY_DIR}/resources/ DESTINATION share/kestrom
        PATTERN made EXCLUDE)

set(package lib/cmake/Kestrom)
install(EXPORT Kestrom FILE KestromConfig.cmake NAMESPACE Kestrom:: DESTINATION ${package})
write_basic_package_version_file(KestromConfigVersion.cmake VERSION ${PROJECT_VERSION}
                                 COMPATIBILITY SameMajorVersion)
install(FILES ${CMAKE_BINARY_DIR}/KestromConfigVersion.cmake DESTINATION ${package})

file(CONFIGURE OUTPUT kestrom.pc @ONLY CONTENT [[
prefix=${pcfiledir}/../..
Name: Kestrom
Description: The engine room of a video editor
Version: @PROJECT_VERSION@
Cflags: -std=c++20 -I${prefix}/include/kestrom
Libs: -L${prefix}/lib -Wl,-rpath,${prefix}/lib -lkestrom
]])
file(CONFIGURE OUTPUT lumbrey.pc @ONLY CONTENT [[
Name: Lumbrey
Description: An editing session on top of Kestrom
Version: @PROJECT_VERSION@
Requires: kestrom
Libs: -llumbrey
]])
install(FILES ${CMAKE_BINARY_DIR}/kestrom.pc ${CMAKE_BINARY_DIR}/lumbrey.pc DESTINATION lib/pkgconfig)
