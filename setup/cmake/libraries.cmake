# What we take from the system. The Debian packages stand in setup/packages.txt.
find_package(PkgConfig REQUIRED)
find_package(OpenSSL REQUIRED)
find_package(CURL REQUIRED)
find_package(GTest REQUIRED)
find_package(Threads REQUIRED)
pkg_check_modules(SDL REQUIRED IMPORTED_TARGET sdl2 SDL2_image)
pkg_check_modules(VORBIS REQUIRED IMPORTED_TARGET vorbisfile vorbisenc vorbis ogg)
pkg_check_modules(IMGUI REQUIRED IMPORTED_TARGET imgui)
pkg_check_modules(SQLITE REQUIRED IMPORTED_TARGET sqlite3)
pkg_check_modules(FRIBIDI REQUIRED IMPORTED_TARGET fribidi)
pkg_check_modules(PACK REQUIRED IMPORTED_TARGET librsvg-2.0 cairo freetype2 harfbuzz)
find_library(GLES GLESv2 REQUIRED)
find_library(DW dw REQUIRED)
find_library(MESHOPTIMIZER meshoptimizer REQUIRED)

set(ENGINE_LIBRARIES OpenSSL::Crypto CURL::libcurl PkgConfig::SDL PkgConfig::VORBIS PkgConfig::IMGUI ${GLES} ${DW}
    PkgConfig::SQLITE PkgConfig::FRIBIDI Threads::Threads ${CMAKE_DL_LIBS})
set(PACKER_LIBRARIES PkgConfig::PACK PkgConfig::VORBIS ${MESHOPTIMIZER} OpenSSL::Crypto Threads::Threads)
