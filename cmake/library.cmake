# All of src/ becomes libvrdsgnrt.so.
find_package(Qt6 REQUIRED COMPONENTS Core Gui Widgets)
pkg_check_modules(LIBS REQUIRED IMPORTED_TARGET harfbuzz harfbuzz-subset freetype2 libdeflate zlib libpng libjpeg
  libtiff-4 icu-uc icu-i18n)

add_library(vr_model OBJECT ${MODEL_SOURCES})
add_dependencies(vr_model generated)
add_library(vrdsgnrt SHARED $<TARGET_OBJECTS:vr_model>)

# Each layer is a target of its own: vr_platform, vr_formula and so on.
vr_folders(layers src)
foreach(folder IN LISTS layers)
  cmake_path(GET folder FILENAME layer)
  vr_files_below(files ${folder})
  if(files)
    vr_batches(units ${files})
    add_library(vr_${layer} OBJECT ${units})
    vr_use_precompiled(vr_${layer} library)
    target_sources(vrdsgnrt PRIVATE $<TARGET_OBJECTS:vr_${layer}>)
  endif()
endforeach()
target_include_directories(vr_platform SYSTEM PRIVATE
  $<TARGET_PROPERTY:Qt6::Widgets,INTERFACE_INCLUDE_DIRECTORIES>
  $<TARGET_PROPERTY:PkgConfig::LIBS,INTERFACE_INCLUDE_DIRECTORIES>)

# Moving the two halves of a formula value at once stalls on the stores that have just made them.
target_compile_options(vr_formula PRIVATE -fno-tree-slp-vectorize)

# With -Bsymbolic-functions the library's files call each other directly.
target_link_options(vrdsgnrt PRIVATE -Wl,-Bsymbolic-functions ${NO_UNDEFINED})
target_link_libraries(vrdsgnrt PRIVATE Qt6::Widgets PkgConfig::LIBS)

# Includes that go against the layers, or the toolkit outside src/platform, end the build.
add_custom_target(layers ALL COMMAND ${PYTHON} ${CMAKE_SOURCE_DIR}/tools/layers.py ${CMAKE_SOURCE_DIR}
  COMMENT "Checking layers")

# The library looks for its resource scripts in folders beside it.
set(RESOURCE_FOLDERS res res-mxlib)
file(MAKE_DIRECTORY ${CMAKE_BINARY_DIR}/bin)
foreach(folder IN LISTS RESOURCE_FOLDERS)
  file(CREATE_LINK ${CMAKE_SOURCE_DIR}/${folder} ${CMAKE_BINARY_DIR}/bin/${folder} SYMBOLIC)
endforeach()

# It finds the list of label types in the same place.
set(LABEL_LIST ${CMAKE_SOURCE_DIR}/src/designer/experts/pages/LABELS.TXT)
file(CREATE_LINK ${LABEL_LIST} ${CMAKE_BINARY_DIR}/bin/LABELS.TXT SYMBOLIC)
