# The few kinds of targets that CMakeLists.txt is written in. All take
#   SOURCES   patterns, which reach into subfolders; a folder's sources are compiled together, see unite
#   EXCEPT    a regular expression for files that are left out
#   ALONE     files that are compiled by themselves
#   HEADER    the name of a precompiled header
#   USES      libraries and other targets
#   UNITED    for tests: a folder's sources are compiled together in every preset

# Replaces the sources in the variable by units of `size` files of one folder. Small folders of one area, such as
# src/game/core, share units. CMake's own UNITY_BUILD writes absolute paths, with which a second work tree misses ccache.
function(unite target variable size)
  foreach(source ${${variable}})
    get_filename_component(folder ${source} DIRECTORY)
    list(APPEND in_${folder} ${source})
  endforeach()
  foreach(source ${${variable}})
    get_filename_component(folder ${source} DIRECTORY)
    list(LENGTH in_${folder} count)
    if(count LESS 6)
      string(REGEX MATCH "^[^/]+(/game/[^/]+|/[^/]+)?" folder ${folder})
    endif()
    string(MAKE_C_IDENTIFIER ${folder} folder)
    list(APPEND seen_${folder} ${source})
    list(LENGTH seen_${folder} count)
    math(EXPR part "(${count} - 1) / ${size}")
    string(REGEX MATCH "/.*" included ${source})  # below src, tools or tests
    string(SUBSTRING ${included} 1 -1 included)
    string(APPEND text_${folder}_${part} "#include \"${included}\"\n")
    list(APPEND units ${folder}_${part})
  endforeach()
  list(REMOVE_DUPLICATES units)
  foreach(unit ${units})
    file(CONFIGURE OUTPUT united/${target}/${unit}.cpp CONTENT "${text_${unit}}")
    list(APPEND files ${CMAKE_BINARY_DIR}/united/${target}/${unit}.cpp)
  endforeach()
  set(${variable} ${files} PARENT_SCOPE)
endfunction()

function(fill_target target)
  cmake_parse_arguments(arg "UNITED" "EXCEPT;HEADER" "SOURCES;ALONE;USES" ${ARGN})
  set(unity ${PUFFLEWICK_UNITY})
  if(arg_UNITED AND NOT unity)
    set(unity 16)
  endif()
  if(arg_SOURCES)
    file(GLOB_RECURSE sources RELATIVE ${CMAKE_SOURCE_DIR} CONFIGURE_DEPENDS ${arg_SOURCES})
    list(REMOVE_ITEM sources ${arg_ALONE})
  endif()
  if(arg_EXCEPT)
    list(FILTER sources EXCLUDE REGEX ${arg_EXCEPT})
  endif()
  if(unity AND sources)
    unite(${target} sources ${unity})
  endif()
  target_sources(${target} PRIVATE ${sources} ${arg_ALONE})
  target_include_directories(${target} PRIVATE src tools tests)
  target_link_libraries(${target} PUBLIC ${arg_USES})
  if(arg_HEADER)
    use_precompiled_header(${target} ${arg_HEADER})
  endif()
endfunction()

# Object libraries, since classes register themselves and a static library would drop them.
function(library name)
  add_library(${name} OBJECT)
  fill_target(${name} ${ARGN})
endfunction()

function(program name)
  add_executable(${name})
  fill_target(${name} ${ARGN})
endfunction()

# A program of tests, run in SLICES side by side. NEEDS_CONTENT: after the content is packed.
function(test_program name)
  cmake_parse_arguments(arg "NEEDS_CONTENT" "SLICES" "" ${ARGN})
  program(${name} UNITED ${arg_UNPARSED_ARGUMENTS})
  math(EXPR last "${arg_SLICES} - 1")
  foreach(i RANGE ${last})
    add_test(NAME ${name}-${i} COMMAND ${name} WORKING_DIRECTORY ${CMAKE_SOURCE_DIR})
    set_tests_properties(${name}-${i} PROPERTIES
                         ENVIRONMENT "GTEST_TOTAL_SHARDS=${arg_SLICES};GTEST_SHARD_INDEX=${i}")
    if(arg_NEEDS_CONTENT)
      set_tests_properties(${name}-${i} PROPERTIES FIXTURES_REQUIRED content)
    endif()
  endforeach()
endfunction()

# tool_test(NAME COMMAND…): a tool's run on the packed content, judged by its exit code.
function(tool_test name)
  add_test(NAME ${name} COMMAND ${ARGN} WORKING_DIRECTORY ${CMAKE_SOURCE_DIR})
  set_tests_properties(${name} PROPERTIES FIXTURES_REQUIRED content)
endfunction()
