# Sources that tools/vric writes. It leaves unchanged files untouched, so that little is built again.
find_program(PYTHON python3 REQUIRED)
set(GENERATED ${CMAKE_BINARY_DIR}/generated)
set(VRIC ${PYTHON} ${CMAKE_SOURCE_DIR}/tools/vric/vric.py)

# Constants for the names of texts.
file(GLOB_RECURSE scripts CONFIGURE_DEPENDS res/strings/*.res)
add_custom_command(OUTPUT ${GENERATED}/errors.h ${GENERATED}/text_ids.h
  COMMAND ${VRIC} --texts ${CMAKE_SOURCE_DIR}/res ${GENERATED}
  DEPENDS ${scripts} tools/vric/vric.py COMMENT "Naming texts")

# And for those of dialogs and their controls: dialogs/NAME.h for res/dialogs/NAME.res.
file(GLOB scripts CONFIGURE_DEPENDS res/dialogs/*.res)
set(DIALOG_HEADERS)
foreach(script IN LISTS scripts)
  cmake_path(GET script STEM name)
  list(APPEND DIALOG_HEADERS ${GENERATED}/dialogs/${name}.h)
endforeach()
add_custom_command(OUTPUT ${DIALOG_HEADERS}
  COMMAND ${VRIC} --dialogs ${CMAKE_SOURCE_DIR}/res ${GENERATED}
  DEPENDS ${scripts} tools/vric/vric.py COMMENT "Naming controls")

# The object model: interface headers and the tables behind IDispatch.
file(GLOB model CONFIGURE_DEPENDS model/*.vri)
set(MODEL_SOURCES ${GENERATED}/model/tables.cpp)
foreach(file IN LISTS model)
  cmake_path(GET file STEM name)
  list(APPEND MODEL_SOURCES ${GENERATED}/model/${name}.cpp)
endforeach()
add_custom_command(OUTPUT ${MODEL_SOURCES}
  COMMAND ${VRIC} ${CMAKE_SOURCE_DIR}/model ${GENERATED}
  DEPENDS ${model} tools/vric/vric.py COMMENT "Compiling the object model")

add_custom_target(generated DEPENDS ${GENERATED}/errors.h ${DIALOG_HEADERS} ${MODEL_SOURCES})
