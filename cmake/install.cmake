# What "make install" puts below the prefix:
#
#   lib/vantrel/           the library with its plugins, resources and data, which it finds beside itself
#   lib/libvrdsgnrt.so     a link to it, for the system's loader
#   include/vantrel/       the public headers
#   lib/cmake/VantrelReports/, lib/pkgconfig/   how clients find all that, wherever the prefix is moved
set(home lib/vantrel)
set_target_properties(vrdsgnrt ${PLUGINS} PROPERTIES INSTALL_RPATH $ORIGIN BUILD_WITH_INSTALL_RPATH ON)
install(TARGETS vrdsgnrt ${PLUGINS} LIBRARY DESTINATION ${home})
install(DIRECTORY ${RESOURCE_FOLDERS} DESTINATION ${home})
install(FILES ${LABEL_LIST} DESTINATION ${home})
foreach(folder IN LISTS PLUGINS_WITH_DATA)
  cmake_path(GET folder FILENAME name)
  install(DIRECTORY ${folder}/data/ DESTINATION ${home}/data/${name})
endforeach()

set(package ${CMAKE_BINARY_DIR}/package)
file(MAKE_DIRECTORY ${package})
file(CREATE_LINK vantrel/libvrdsgnrt.so ${package}/libvrdsgnrt.so SYMBOLIC)
install(FILES ${package}/libvrdsgnrt.so DESTINATION lib)

include(CMakePackageConfigHelpers)
set(version 8.5)
configure_file(cmake/package/VantrelReportsConfig.cmake.in ${package}/VantrelReportsConfig.cmake @ONLY)
configure_file(cmake/package/vantrel-reports.pc.in ${package}/vantrel-reports.pc @ONLY)
write_basic_package_version_file(${package}/VantrelReportsConfigVersion.cmake
  VERSION ${version} COMPATIBILITY SameMajorVersion)
install(FILES ${package}/VantrelReportsConfig.cmake ${package}/VantrelReportsConfigVersion.cmake
  DESTINATION lib/cmake/VantrelReports)
install(FILES ${package}/vantrel-reports.pc DESTINATION lib/pkgconfig)

install(CODE "set(SOURCES \"${CMAKE_SOURCE_DIR}/src\")\n  set(GENERATED \"${GENERATED}\")")
install(SCRIPT cmake/package/headers.cmake)
