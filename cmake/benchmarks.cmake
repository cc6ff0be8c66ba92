# bench/NAME.cpp becomes the program bench_NAME. All link the same: the tests' support, and for their peers the
# toolkit, the libraries that ours uses, and those of bench/needs.
add_custom_target(benches)
file(GLOB benches CONFIGURE_DEPENDS bench/*.cpp)
foreach(source IN LISTS benches)
  cmake_path(GET source STEM name)
  add_executable(bench_${name} EXCLUDE_FROM_ALL ${source})
  target_include_directories(bench_${name} PRIVATE bench)
  target_link_libraries(bench_${name} PRIVATE test_support Qt6::Widgets PkgConfig::LIBS)
  vr_apply_needs(bench_${name} bench)
  add_dependencies(benches bench_${name})
endforeach()
target_link_libraries(bench_designer PRIVATE designer_window)
