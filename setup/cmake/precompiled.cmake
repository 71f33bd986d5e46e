# precompiled_header(NAME FLAGS…): setup/precompiled/NAME.h, for targets that are compiled with these flags.
# CMake's own way puts absolute paths where the compiler cache compares them.
function(precompiled_header name)
  set(precompiled_${name}_flags ${ARGN} PARENT_SCOPE)
  if(NOT CMAKE_CXX_COMPILER_ID STREQUAL Clang)
    return()
  endif()
  set(header ${CMAKE_SOURCE_DIR}/setup/precompiled/${name}.h)
  set(pch precompiled_${name}.pch)
  string(TOUPPER "${CMAKE_BUILD_TYPE}" type)
  separate_arguments(flags UNIX_COMMAND "${CMAKE_CXX_FLAGS} ${CMAKE_CXX_FLAGS_${type}}")
  get_directory_property(options COMPILE_OPTIONS)
  get_directory_property(definitions COMPILE_DEFINITIONS)
  list(TRANSFORM definitions PREPEND -D)
  add_custom_command(OUTPUT ${pch} DEPENDS ${header} DEPFILE ${pch}.d VERBATIM
    COMMAND ${CMAKE_CXX_COMPILER} ${flags} ${options} ${definitions} ${ARGN} -std=c++20 -I${CMAKE_SOURCE_DIR}/src
            -I${CMAKE_SOURCE_DIR}/tests -fpch-instantiate-templates -MD -MF ${pch}.d -MT ${pch} -x c++-header ${header} -o ${pch})
  add_custom_target(precompiled_${name} DEPENDS ${pch})
  # ccache hashes this file instead of the .pch, whose bytes always differ. It knows the headers as dependencies.
  file(CONFIGURE OUTPUT ${pch}.sum CONTENT "${CMAKE_CXX_COMPILER_VERSION}")
endfunction()

function(use_precompiled_header target name)
  target_compile_options(${target} PRIVATE ${precompiled_${name}_flags})
  if(CMAKE_CXX_COMPILER_ID STREQUAL Clang)
    target_compile_options(${target} PRIVATE "SHELL:-include-pch precompiled_${name}.pch")
    add_dependencies(${target} precompiled_${name})
  else()  # g++ 12 takes longer to read a precompiled header than to parse what a file includes
    target_compile_options(${target} PRIVATE "SHELL:-include \"${CMAKE_SOURCE_DIR}/setup/precompiled/engine.h\"")
  endif()
endfunction()
