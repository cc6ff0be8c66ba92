# tests/fuzz/NAME.cpp becomes the program fuzz_NAME. It may call the code of plugins directly.
add_custom_target(fuzzers)
add_library(fuzz_leaks OBJECT EXCLUDE_FROM_ALL tests/support/leaks.cpp)  # names what is no leak
target_include_directories(fuzz_leaks PRIVATE tests)
file(GLOB fuzzers CONFIGURE_DEPENDS tests/fuzz/*.cpp)
foreach(source IN LISTS fuzzers)
  cmake_path(GET source STEM name)
  add_executable(fuzz_${name} ${source})
  target_link_options(fuzz_${name} PRIVATE -fsanitize=fuzzer)
  target_link_libraries(fuzz_${name} PRIVATE fuzz_leaks test_support ${PLUGIN_CODE})
  add_dependencies(fuzzers fuzz_${name})
endforeach()
