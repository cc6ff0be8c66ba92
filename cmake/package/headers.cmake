# Installs the public headers: those named here, and all that they include. It runs while installing, when the
# generated ones are there.
cmake_policy(VERSION 3.25)
file(GLOB generated RELATIVE ${GENERATED} ${GENERATED}/errors.h ${GENERATED}/model/*.h ${GENERATED}/client/*.h)
file(GLOB_RECURSE entry_points RELATIVE ${SOURCES} ${SOURCES}/*_api.h)
set(waiting ${generated} ${entry_points}
  automation/exports.h
  client/own_file.h
  client/viewer/page_pane.h
  client/viewer/page_source.h
  formula/ufl/vrufl.h
  framework/app/server_thread.h
  platform/com/error_info.h
  platform/com/font.h
  platform/com/picture.h
  platform/com/safe_array.h
  platform/com/variant.h
  platform/draw/bitmap.h
  platform/draw/dc.h
  platform/res/resource.h
  platform/system/library.h
  platform/window/qt.h)

set(done)
while(waiting)
  list(POP_FRONT waiting header)
  if(header IN_LIST done)
    continue()
  endif()
  list(APPEND done ${header})
  set(path ${SOURCES}/${header})
  if(NOT EXISTS ${path})
    set(path ${GENERATED}/${header})
  endif()
  cmake_path(GET header PARENT_PATH folder)
  file(INSTALL ${path} DESTINATION ${CMAKE_INSTALL_PREFIX}/include/vantrel/${folder})
  file(STRINGS ${path} includes REGEX "^#include \"")
  list(TRANSFORM includes REPLACE "^#include \"([^\"]+)\".*" "\\1")
  list(APPEND waiting ${includes})
endwhile()
