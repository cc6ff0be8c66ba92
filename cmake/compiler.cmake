# How everything is compiled and linked.
set(CMAKE_CXX_STANDARD 20)
set(CMAKE_CXX_STANDARD_REQUIRED ON)
set(CMAKE_CXX_EXTENSIONS OFF)
set(CMAKE_RUNTIME_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/bin)
set(CMAKE_LIBRARY_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/bin)
set(CMAKE_BUILD_RPATH_USE_ORIGIN ON)
set(CMAKE_EXPORT_COMPILE_COMMANDS ON)
set(CMAKE_LINK_DEPENDS_NO_SHARED ON)  # A change in the library links no program anew.

# Paths below the checkout count as relative, so that every checkout on the machine shares one cache.
# That holds as long as no generated source names an absolute path. What includes a file that changed while it was
# compiled must not be cached: it would count as compiled from the new text.
find_program(CCACHE ccache)
if(CCACHE)
  set(CMAKE_CXX_COMPILER_LAUNCHER env CCACHE_BASEDIR=${CMAKE_SOURCE_DIR} CCACHE_NOHASHDIR=1 CCACHE_DEPEND=1
      CCACHE_SLOPPINESS=pch_defines,time_macros ${CCACHE})
endif()

include_directories(src ${CMAKE_BINARY_DIR}/generated ${CMAKE_SOURCE_DIR})

# Programs get -fPIC too, so that one precompiled header serves them and the libraries.
add_compile_options(-fPIC -g1 -ffile-prefix-map=${CMAKE_SOURCE_DIR}=. -Wall -Wextra -Werror=unused-result
  -Werror=return-type -Wno-unused-parameter -Wno-missing-field-initializers)
add_link_options(-fuse-ld=mold -Wl,--as-needed)
if(VR_FUZZ)
  add_compile_options(-O1 -fsanitize=fuzzer-no-link,address,undefined -fno-sanitize-recover=undefined
    "SHELL:-Xclang -fno-pch-timestamp")
  # The tests' driver defines the entries that have nothing to do without their parameters, which this check refuses.
  add_compile_options(-fno-sanitize=function)
  add_link_options(-fsanitize=address,undefined)
elseif(VR_SANITIZE)
  add_compile_options(-O1 -fno-omit-frame-pointer -fsanitize=address,undefined -fno-sanitize=vptr
    -fno-sanitize-recover=undefined)
  set(SANITIZERS -fsanitize=address,undefined)  # Clients of this build link them too.
  add_link_options(${SANITIZERS})
elseif(VR_RELEASE)
  add_compile_options(-O2 -fno-semantic-interposition)
else()
  add_compile_options(${VR_OPTIMISE} -fno-semantic-interposition)
endif()

# A shared object must find all that it calls. Only the fuzzers bring their sanitizers with the program.
if(NOT VR_FUZZ)
  set(NO_UNDEFINED -Wl,--no-undefined)
  add_compile_options(-Wno-subobject-linkage)  # The compiler takes the files of a batch for headers.
  # What it only guesses while it optimises is wrong wherever it meets an optional or a short string.
  add_compile_options(-Wno-maybe-uninitialized -Wno-array-bounds -Wno-stringop-overflow)
endif()
