# The examples, and the code that tests, benchmarks and fuzzers share.

# The demo is a program of the library's users. Tests and measurements share its database.
vr_files_below(files examples/orders)
add_executable(demo ${files})
target_include_directories(demo PRIVATE examples)
target_link_libraries(demo PRIVATE vrdsgnrt)
vr_apply_needs(demo examples/orders)
add_dependencies(demo plugins)  # Drivers and export formats are loaded by name.

# Its map is added by code that knows the engine.
add_executable(map_demo tests/tools/map_demo.cpp examples/orders/report_parts.cpp
  tests/support/orders_report.cpp tests/support/sums_by_group.cpp)
vr_use_precompiled(map_demo library)
target_include_directories(map_demo PRIVATE examples tests)
target_link_libraries(map_demo PRIVATE vrdsgnrt)
add_dependencies(map_demo plugins)

# Draws pictures that are committed. Nothing needs it, but it is built with all else, so that it stays whole.
add_executable(chart_pictures tools/chart_pictures.cpp)
vr_use_precompiled(chart_pictures library)
target_link_libraries(chart_pictures PRIVATE vrdsgnrt)
add_dependencies(chart_pictures plugins)

# So is the grid of the example's cube.
add_executable(cube_demo tests/tools/cube_demo.cpp examples/cube/star_schema.cpp
  examples/orders/orders_database.cpp examples/orders/report_parts.cpp)
vr_use_precompiled(cube_demo library)
target_include_directories(cube_demo PRIVATE examples)
target_link_libraries(cube_demo PRIVATE vrdsgnrt)
vr_apply_needs(cube_demo examples/orders)
add_dependencies(cube_demo plugins)

# Their windows are tested without the programs. The designer's preview is made of the viewer's.
foreach(program viewer designer)
  vr_files_below(files examples/${program})
  list(REMOVE_ITEM files examples/${program}/main.cpp)
  add_library(${program}_window STATIC EXCLUDE_FROM_ALL ${files})
  vr_use_precompiled(${program}_window library)
  target_include_directories(${program}_window PUBLIC examples)
  target_link_libraries(${program}_window PUBLIC vrdsgnrt)
  add_executable(${program} examples/${program}/main.cpp)
  vr_use_precompiled(${program} library)
  target_link_libraries(${program} PRIVATE ${program}_window)
  add_dependencies(${program} plugins)
endforeach()
target_link_libraries(designer_window PUBLIC viewer_window)

# examples/NAME.cpp becomes the program NAME.
file(GLOB examples CONFIGURE_DEPENDS examples/*.cpp)
foreach(source IN LISTS examples)
  cmake_path(GET source STEM name)
  add_executable(${name} ${source})
  target_link_libraries(${name} PRIVATE vrdsgnrt)
endforeach()

# NAME.module.cpp below tests/ becomes the shared object modules/NAME.so, for tests that load libraries.
set(module_targets)
file(GLOB_RECURSE modules CONFIGURE_DEPENDS tests/*.module.cpp)
foreach(source IN LISTS modules)
  cmake_path(GET source STEM name)
  add_library(module_${name} MODULE ${source})
  set_target_properties(module_${name} PROPERTIES PREFIX "" OUTPUT_NAME ${name}
    LIBRARY_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/bin/modules)
  target_include_directories(module_${name} PRIVATE tests)
  target_link_libraries(module_${name} PRIVATE vrdsgnrt)
  list(APPEND module_targets module_${name})
endforeach()

# The driver of TestDatabase lies beside the library, where it is found whatever a test does to the registry.
foreach(driver x2smem x2omem)
  add_custom_command(TARGET module_test_driver POST_BUILD
    COMMAND ${CMAKE_COMMAND} -E copy $<TARGET_FILE:module_test_driver> ${CMAKE_BINARY_DIR}/bin/${driver}.so)
endforeach()

# Whoever links the support gets every plugin and module built. Its files are not batched: a program takes only
# those that it calls, and so a benchmark can do without the test framework.
set(TEST_MAIN_FILES tests/support/main.cpp tests/support/leaks.cpp)
vr_files_below(files tests/support)
list(REMOVE_ITEM files ${TEST_MAIN_FILES})
list(FILTER files EXCLUDE REGEX "\\.module\\.cpp$")
add_library(test_support STATIC EXCLUDE_FROM_ALL ${files} examples/cube/star_schema.cpp
  examples/orders/orders_database.cpp examples/orders/report_parts.cpp)
vr_use_precompiled(test_support library)
target_include_directories(test_support PUBLIC examples tests)
target_link_libraries(test_support PUBLIC vrdsgnrt)
vr_apply_needs(test_support examples/orders)
vr_apply_needs(test_support tests/support)
add_dependencies(test_support ${PLUGINS} ${module_targets})  # By the target "plugins", compiling would wait too.

# Prints what the report experts make, for their previews. They are committed too.
add_executable(report_pictures tools/report_pictures.cpp
  tests/designer/experts/build/expert_report.cpp)
vr_use_precompiled(report_pictures library)
target_link_libraries(report_pictures PRIVATE test_support)
