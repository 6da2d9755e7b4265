# Targets for everything the engine stands on. What a recipe builds (deps/NAME) is found through
# deps/prefix; what Debian packages, through pkg-config.
find_package(PkgConfig REQUIRED)
find_package(Threads REQUIRED)

function(recipe_prefix name result)
  execute_process(COMMAND ${CMAKE_SOURCE_DIR}/deps/prefix ${name}
                  OUTPUT_VARIABLE prefix OUTPUT_STRIP_TRAILING_WHITESPACE)
  if(NOT IS_DIRECTORY "${prefix}")
    message(FATAL_ERROR "${name} isn't built yet: run deps/setup")
  endif()
  set(${result} ${prefix} PARENT_SCOPE)
  # Headers are included through the build folder: the same path whatever the recipe's content, so
  # that a changed recipe doesn't compile everything anew.
  file(CREATE_LINK ${prefix} ${CMAKE_BINARY_DIR}/${name} SYMBOLIC)
  file(GLOB_RECURSE recipe CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/deps/${name}/*)
  set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${recipe})
endfunction()

function(package_target name)
  pkg_check_modules(${name}_pkg REQUIRED IMPORTED_TARGET ${ARGN})
  add_library(${name} INTERFACE)
  target_link_libraries(${name} INTERFACE PkgConfig::${name}_pkg)
endfunction()

# FFmpeg is static and hidden: another FFmpeg in the same process never meets it. -Bsymbolic lets
# its hand-written assembly into a shared library.
recipe_prefix(ffmpeg FFMPEG_HOME)  # pkg_check_modules sets FFMPEG_PREFIX itself
set(ENV{PKG_CONFIG_PATH} ${FFMPEG_HOME}/lib/pkgconfig)
unset(__pkg_config_checked_FFMPEG CACHE)  # a changed recipe lies elsewhere
pkg_check_modules(FFMPEG REQUIRED libavfilter libavformat libavcodec libswscale libswresample
                  libavutil)
set(ENV{PKG_CONFIG_PATH})
add_library(ffmpeg INTERFACE)
target_include_directories(ffmpeg BEFORE INTERFACE ${CMAKE_BINARY_DIR}/ffmpeg/include)
target_compile_definitions(ffmpeg INTERFACE __STDC_CONSTANT_MACROS)  # its headers ask for it
target_link_libraries(ffmpeg INTERFACE ${FFMPEG_STATIC_LDFLAGS} -lyuv)
target_link_options(ffmpeg INTERFACE -Wl,-Bsymbolic)

recipe_prefix(fftools FFTOOLS_PREFIX)
add_library(fftool STATIC IMPORTED)  # not just a path: so the linker finds it before ffmpeg
set_target_properties(fftool PROPERTIES IMPORTED_LOCATION ${FFTOOLS_PREFIX}/lib/libfftool.a)
target_include_directories(fftool INTERFACE ${CMAKE_BINARY_DIR}/fftools/include)
target_link_libraries(fftool INTERFACE ffmpeg)

recipe_prefix(soundtouch SOUNDTOUCH_PREFIX)
add_library(soundtouch INTERFACE)
target_include_directories(soundtouch INTERFACE ${CMAKE_BINARY_DIR}/soundtouch/include)
target_compile_definitions(soundtouch INTERFACE SOUNDTOUCH_INTEGER_SAMPLES=1)
target_link_libraries(soundtouch INTERFACE ${SOUNDTOUCH_PREFIX}/lib/libSoundTouch.a)

recipe_prefix(bqresampler BQRESAMPLER_PREFIX)
add_library(bqresampler INTERFACE)
target_include_directories(bqresampler INTERFACE ${CMAKE_BINARY_DIR}/bqresampler/include)
target_link_libraries(bqresampler INTERFACE ${BQRESAMPLER_PREFIX}/lib/libbqresampler.a)

recipe_prefix(earcut EARCUT_PREFIX)
add_library(earcut INTERFACE)
target_include_directories(earcut SYSTEM INTERFACE ${CMAKE_BINARY_DIR}/earcut/include)

recipe_prefix(jsoncpp JSONCPP_PREFIX)
add_library(json INTERFACE)
target_include_directories(json SYSTEM INTERFACE ${CMAKE_BINARY_DIR}/jsoncpp/include)
target_link_libraries(json INTERFACE ${JSONCPP_PREFIX}/lib/libjsoncpp.a)

package_target(gles egl glesv2)

recipe_prefix(skia SKIA_PREFIX)
package_target(skia_deps fontconfig freetype2 libjpeg libpng libwebp libwebpdemux zlib)
add_library(skia STATIC IMPORTED)
set_target_properties(skia PROPERTIES IMPORTED_LOCATION ${SKIA_PREFIX}/lib/libskia.a)
target_include_directories(skia INTERFACE ${CMAKE_BINARY_DIR}/skia/include)
target_compile_definitions(skia INTERFACE SK_GL SK_ASSUME_GL_ES=1 SK_R32_SHIFT=16)
target_link_libraries(skia INTERFACE skia_deps gles)
if(KESTROM_SANITIZE)  # it is built without the type information that this check asks for
  target_compile_options(skia INTERFACE -fno-sanitize=vptr)
endif()

package_target(shaping harfbuzz fribidi icu-uc)
package_target(eigen eigen3)
package_target(images libturbojpeg libpng libwebp libwebpdemux libheif lcms2 zlib)
package_target(xml pugixml)
package_target(sdl sdl2)
package_target(alsa alsa)
package_target(v4l libv4l2)
package_target(openal openal)
package_target(inih INIReader)

add_library(opencv INTERFACE)  # its packages bring no pkg-config file
target_include_directories(opencv SYSTEM INTERFACE /usr/include/opencv4)
target_link_libraries(opencv INTERFACE -lopencv_dnn -lopencv_imgproc -lopencv_core)

add_library(yuv INTERFACE)
target_link_libraries(yuv INTERFACE -lyuv)
add_library(astcenc INTERFACE)
target_link_libraries(astcenc INTERFACE -lastcenc)
add_library(gif INTERFACE)
target_link_libraries(gif INTERFACE -lgif)

add_library(platform_deps INTERFACE)
target_link_libraries(platform_deps INTERFACE gles images sdl alsa v4l Threads::Threads ${CMAKE_DL_LIBS})
