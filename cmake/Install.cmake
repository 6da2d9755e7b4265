# `cmake --install build` puts the libraries, the headers that its users call and the pictures it
# brings along in place; find_package(Kestrom) and pkg-config find them.
include(CMakePackageConfigHelpers)

# A header and all that it includes, unless that needs a library that stays hidden in ours.
function(install_header header)
  set(wanted ${header})
  set(found)
  while(wanted)
    list(POP_FRONT wanted next)
    list(APPEND found ${next})
    file(STRINGS ${next} includes REGEX "^#include ")
    if("${includes}" MATCHES "<(Eigen|libav|json|opencv2)")
      return()
    endif()
    string(REGEX MATCHALL "\"[^\";]+\\.h" includes "${includes}")
    string(REPLACE "\"" "" includes "${includes}")
    list(REMOVE_ITEM includes ${found})
    list(APPEND wanted ${includes})
    list(REMOVE_DUPLICATES wanted)
  endwhile()
  foreach(path ${found})
    get_filename_component(folder ${path} DIRECTORY)
    install(FILES ${path} DESTINATION include/kestrom/${folder})
  endforeach()
endfunction()

file(GLOB headers RELATIVE ${CMAKE_SOURCE_DIR} CONFIGURE_DEPENDS kestrom/app/*.h kestrom/host/*.h
     platform/*.h kestrom/core/EngineSettings.h lumbrey/*/*.h)
foreach(header ${headers})
  file(STRINGS ${header} marked REGEX "(KESTROM|PLATFORM|LUMBREY)_API" LIMIT_COUNT 1)
  if(marked)
    install_header(${header})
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
