# The libraries that single image formats stand on. tools/install-packages brings them.

pkg_check_modules(IMAGE REQUIRED IMPORTED_TARGET
    libjpeg libpng zlib libdeflate libisal liblzma libzstd lcms2
    libwebp libwebpdemux libwebpmux libopenjp2 libraw_r libheif)
set(IMAGE_LIBRARIES PkgConfig::IMAGE)
# The camera library brings its own thread runtime; the option it asks for would link a second one.
set_property(TARGET PkgConfig::IMAGE PROPERTY INTERFACE_LINK_OPTIONS "")
# Newer libraries ask for -pthread, with which the precompiled headers weren't made.
set_property(TARGET PkgConfig::IMAGE PROPERTY INTERFACE_COMPILE_OPTIONS "")

find_path(JXR_INCLUDE JXRGlue.h PATH_SUFFIXES jxrlib libjxr REQUIRED)
find_library(JXR_GLUE jxrglue REQUIRED)
find_library(JXR_CORE jpegxr REQUIRED)
add_library(jxr INTERFACE)
target_include_directories(jxr SYSTEM INTERFACE ${JXR_INCLUDE})
target_link_libraries(jxr INTERFACE ${JXR_GLUE} ${JXR_CORE})
list(APPEND IMAGE_LIBRARIES jxr)
