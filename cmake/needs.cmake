# A folder outside src/ says in a file named "needs" what its code needs beyond our library:
#
#   library libpq libpq-dev     a library of the system: its name for pkg-config, and its Debian package
#   headers libpq libpq-dev     only the headers of one, for code that loads it by itself
#   uses database/common/sql    common code of plugins, with all that this needs in turn
#   exports database/common/sql_driver  common code whose entries a plugin exports as its own
#   loads x2sodbc               a plugin that it loads when it runs
#
# Lines that begin with # are comments. tools/packages reads the same files.
find_package(PkgConfig REQUIRED)

# Gives a target, and those that link it, what the file of a folder asks for. The file may be missing.
function(vr_apply_needs target folder)
  file(GLOB file CONFIGURE_DEPENDS ${folder}/needs)
  if(NOT file)
    return()
  endif()
  set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${file})
  file(STRINGS ${file} lines REGEX "^[^#]")
  foreach(line IN LISTS lines)
    if(line MATCHES "^(library|headers) +([^ ]+) +([^ ]+)$")
      set(part ${CMAKE_MATCH_1})
      set(name ${CMAKE_MATCH_2})
      set(package ${CMAKE_MATCH_3})
      pkg_check_modules(${name} QUIET IMPORTED_TARGET ${name})
      if(${name}_FOUND AND part STREQUAL headers)
        target_include_directories(${target} SYSTEM PUBLIC ${${name}_INCLUDE_DIRS})
      elseif(${name}_FOUND)
        target_link_libraries(${target} PUBLIC PkgConfig::${name})
        get_target_property(options PkgConfig::${name} INTERFACE_COMPILE_OPTIONS)
        if(options)
          # The compiler refuses the precompiled header to files with other macros or options than its own. These two
          # change nothing: one is for 32-bit systems, and threads are part of the C library.
          list(REMOVE_ITEM options -D_LARGEFILE64_SOURCE -pthread)
          set_target_properties(PkgConfig::${name} PROPERTIES INTERFACE_COMPILE_OPTIONS "${options}")
        endif()
      else()  # That is no fault as long as nobody builds this target.
        message(STATUS "${folder} cannot be built without the package ${package}")
      endif()
    elseif(line MATCHES "^uses +([^ ]+)$")
      string(REPLACE "/" "_" common plugins/${CMAKE_MATCH_1})
      target_link_libraries(${target} PUBLIC vr::${common})
    elseif(line MATCHES "^exports +([^ ]+)$")
      string(REPLACE "/" "_" common plugins/${CMAKE_MATCH_1})
      target_link_libraries(${target} PUBLIC vr::${common})
      set_property(TARGET ${target} APPEND PROPERTY VR_EXPORTED_CODE ${common})
    elseif(line MATCHES "^loads +([^ ]+)$")
      add_dependencies(${target} ${CMAKE_MATCH_1})
    else()
      message(FATAL_ERROR "${folder}/needs: not understood: ${line}")
    endif()
  endforeach()
endfunction()
