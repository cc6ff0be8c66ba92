# Libraries of our own that the system loads by name.
#
#   plugins/KIND/NAME/           becomes NAME.so beside the library; it exports its extern "C" functions only
#   plugins/KIND/NAME/data/      appears as data/NAME beside the library
#   plugins/KIND/common/*.cpp    static code that every plugin of the kind gets
#   plugins/KIND/common/TOPIC/   static code for the plugins, of any kind, that ask for it (see needs.cmake)
#
# The code of each folder is also a static library named after its path, plugins_KIND_NAME, for tests to call.
set(PLUGINS)
set(PLUGIN_CODE)
set(PLUGINS_WITH_DATA)

# Makes the static library of a folder, with the common code of its kind.
function(vr_plugin_code folder kind)
  string(REPLACE "/" "_" target ${folder})
  string(REPLACE "/" "_" common ${kind}/common)
  vr_batches(units ${ARGN})
  add_library(${target} STATIC EXCLUDE_FROM_ALL ${units})
  add_library(vr::${target} ALIAS ${target})
  vr_use_precompiled(${target} library)
  target_link_libraries(${target} PUBLIC vrdsgnrt)
  if(TARGET ${common} AND NOT target STREQUAL common)
    target_link_libraries(${target} PUBLIC ${common})
  endif()
  vr_apply_needs(${target} ${folder})
  set(PLUGIN_CODE ${PLUGIN_CODE} ${target} PARENT_SCOPE)
endfunction()

vr_folders(kinds plugins)
foreach(kind IN LISTS kinds)
  file(GLOB files CONFIGURE_DEPENDS RELATIVE ${CMAKE_SOURCE_DIR} ${kind}/common/*.cpp)
  if(files)
    vr_plugin_code(${kind}/common ${kind} ${files})
  endif()

  vr_folders(topics ${kind}/common)
  vr_folders(folders ${kind})
  list(REMOVE_ITEM folders ${kind}/common)
  foreach(folder IN LISTS topics folders)
    vr_files_below(files ${folder})
    if(NOT files)
      continue()
    endif()
    vr_plugin_code(${folder} ${kind} ${files})
    if(folder IN_LIST topics)
      continue()
    endif()

    cmake_path(GET folder FILENAME name)
    string(REPLACE "/" "_" code ${folder})
    add_library(${name} MODULE $<TARGET_OBJECTS:${code}>)
    set_target_properties(${name} PROPERTIES PREFIX "" LINK_DEPENDS ${CMAKE_SOURCE_DIR}/cmake/entry_points.map)
    target_link_libraries(${name} PRIVATE ${code})
    get_property(exported TARGET ${code} PROPERTY VR_EXPORTED_CODE)
    foreach(common IN LISTS exported)
      target_sources(${name} PRIVATE $<TARGET_OBJECTS:${common}>)
    endforeach()
    target_link_options(${name} PRIVATE ${NO_UNDEFINED} -Wl,-Bsymbolic -Wl,--exclude-libs,ALL
      -Wl,--version-script=${CMAKE_SOURCE_DIR}/cmake/entry_points.map)
    # A plugin stays in memory once it is loaded: the libraries below libpq lose memory at every unloading.
    target_link_options(${name} PRIVATE -Wl,-z,nodelete)
    list(APPEND PLUGINS ${name})

    file(GLOB data CONFIGURE_DEPENDS ${folder}/data)
    if(data)
      file(MAKE_DIRECTORY ${CMAKE_BINARY_DIR}/bin/data)
      file(CREATE_LINK ${data} ${CMAKE_BINARY_DIR}/bin/data/${name} SYMBOLIC)
      list(APPEND PLUGINS_WITH_DATA ${folder})
    endif()
  endforeach()
endforeach()

# A plugin whose folder is gone would still be found by its name.
foreach(name IN LISTS BUILT_PLUGINS)
  if(NOT name IN_LIST PLUGINS)
    file(REMOVE ${CMAKE_BINARY_DIR}/bin/${name}.so ${CMAKE_BINARY_DIR}/bin/data/${name})
  endif()
endforeach()
set(BUILT_PLUGINS ${PLUGINS} CACHE INTERNAL "Those of the last run")

add_custom_target(plugins)
if(PLUGINS)
  add_dependencies(plugins ${PLUGINS})
endif()
