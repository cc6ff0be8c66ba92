# What makes compiling fast: batches of files, and precompiled headers.
#
# Most of a file's time goes into headers and templates that its neighbours need too. So the files of a folder
# are compiled in batches, each as one unit. A batch that is too large is halved by the next bit of a hash of
# the files' names. A new file therefore changes one batch only and brings no two older files together: if two
# local names clash, one of them is in the file that was just written.
set(MOST_IN_A_BATCH 10)

# Answers the folders directly within a folder, by their paths in the checkout.
function(vr_folders result pattern)
  file(GLOB entries CONFIGURE_DEPENDS RELATIVE ${CMAKE_SOURCE_DIR} ${pattern}/*)
  set(folders)
  foreach(entry IN LISTS entries)
    if(IS_DIRECTORY ${CMAKE_SOURCE_DIR}/${entry})
      list(APPEND folders ${entry})
    endif()
  endforeach()
  set(${result} ${folders} PARENT_SCOPE)
endfunction()

# Answers the .cpp files in and below a folder, by their paths in the checkout.
function(vr_files_below result folder)
  file(GLOB_RECURSE files CONFIGURE_DEPENDS RELATIVE ${CMAKE_SOURCE_DIR} ${folder}/*.cpp)
  set(${result} ${files} PARENT_SCOPE)
endfunction()

# Answers the units for those files of one folder whose hashes begin with the given bits.
function(vr_batches_of_folder result folder bits)
  list(LENGTH ARGN count)
  if(count LESS 2)
    set(units ${ARGN})
  elseif(count LESS_EQUAL MOST_IN_A_BATCH)
    set(units ${CMAKE_BINARY_DIR}/batches/${folder}/batch${bits}.cpp)
    list(TRANSFORM ARGN REPLACE ".+" "#include \"\\0\"\n" OUTPUT_VARIABLE lines)
    string(JOIN "" content ${lines})
    file(CONFIGURE OUTPUT ${units} CONTENT "${content}")
  else()
    string(LENGTH "${bits}" depth)
    set(half0)
    set(half1)
    foreach(file IN LISTS ARGN)
      cmake_path(GET file FILENAME name)
      string(MD5 hash ${name})
      string(SUBSTRING ${hash} ${depth} 1 digit)
      math(EXPR bit "0x${digit} % 2")
      list(APPEND half${bit} ${file})
    endforeach()
    vr_batches_of_folder(units0 ${folder} "${bits}0" ${half0})
    vr_batches_of_folder(units1 ${folder} "${bits}1" ${half1})
    set(units ${units0} ${units1})
  endif()
  set(${result} "${units}" PARENT_SCOPE)
endfunction()

# Answers the units to compile for files. The fuzzers' build goes file by file, so that missing includes show.
function(vr_batches result)
  if(VR_FUZZ)
    set(${result} ${ARGN} PARENT_SCOPE)
    return()
  endif()
  set(folders)
  foreach(file IN LISTS ARGN)
    cmake_path(GET file PARENT_PATH folder)
    list(APPEND folders ${folder})
    list(APPEND batched_in_${folder} ${file})
  endforeach()
  list(REMOVE_DUPLICATES folders)
  set(all)
  foreach(folder IN LISTS folders)
    vr_batches_of_folder(units ${folder} "" ${batched_in_${folder}})
    list(APPEND all ${units})
  endforeach()
  set(${result} ${all} PARENT_SCOPE)
endfunction()

# Precompiles a header under a name. CMake's own way feeds the last result into the next, which ccache then
# never finds in another checkout.
function(vr_precompile name header)
  set(stub ${CMAKE_BINARY_DIR}/pch/${name}.h)
  file(CONFIGURE OUTPUT ${stub} CONTENT "#include \"${header}\"\n")
  file(CONFIGURE OUTPUT ${stub}.cpp CONTENT "#include \"${header}\"\n")
  add_library(pch_${name} OBJECT EXCLUDE_FROM_ALL ${stub}.cpp)
  target_compile_options(pch_${name} PRIVATE "SHELL:-x c++-header")
  target_include_directories(pch_${name} PRIVATE tests)
  add_dependencies(pch_${name} generated)
  file(CREATE_LINK ../CMakeFiles/pch_${name}.dir/pch/${name}.h.cpp.o ${stub}.gch SYMBOLIC)
  if(VR_FUZZ)
    # The fuzzers' compiler writes the header's absolute path into the result, which is of no use to other checkouts.
    set_property(TARGET pch_${name} PROPERTY CXX_COMPILER_LAUNCHER "")
  elseif(CCACHE)
    # No two runs give the same bytes. Checkouts take turns, so that the second gets those of the first.
    set_property(TARGET pch_${name} PROPERTY CXX_COMPILER_LAUNCHER flock ${CCACHE} ${CMAKE_CXX_COMPILER_LAUNCHER})
  endif()
endfunction()

# Compiles a target's sources, all of which it must have by now, with the precompiled header of that name.
function(vr_use_precompiled target name)
  target_compile_options(${target} PRIVATE -Winvalid-pch "SHELL:-include ${CMAKE_BINARY_DIR}/pch/${name}.h")
  get_target_property(sources ${target} SOURCES)
  set_property(SOURCE ${sources} APPEND PROPERTY
    OBJECT_DEPENDS ${CMAKE_BINARY_DIR}/CMakeFiles/pch_${name}.dir/pch/${name}.h.cpp.o)
  add_dependencies(${target} generated)
endfunction()

vr_precompile(library src/pch.h)
vr_precompile(tests tests/support/test_pch.h)
