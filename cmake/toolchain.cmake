# Clang, because it takes precompiled headers in next to no time; mold, because it links in a second.
set(CMAKE_CXX_COMPILER clang++-19)
set(CMAKE_EXE_LINKER_FLAGS_INIT -fuse-ld=mold)
set(CMAKE_SHARED_LINKER_FLAGS_INIT -fuse-ld=mold)
