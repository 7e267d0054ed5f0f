# How every folder of Lumora is built: three functions and the settings that they share.

# -fPIC and -pthread stand here for libraries and programs alike: a precompiled header serves only equal flags.
add_compile_options(-fPIC -pthread -Wall -Wextra -Wpedantic -Werror)
if(CMAKE_CXX_COMPILER_ID STREQUAL GNU AND CMAKE_CXX_COMPILER_VERSION VERSION_LESS 13)
  # This compiler takes harmless uses of std::string and std::vector for writes beyond their end.
  add_compile_options(-Wno-restrict -Wno-array-bounds -Wno-stringop-overflow)
endif()
add_link_options(-pthread)
if(LUMORA_SANITIZE)
  add_compile_options(-O1 -fsanitize=address,undefined -fno-sanitize-recover=undefined -fno-omit-frame-pointer)
  add_link_options(-fsanitize=address,undefined)
endif()

find_program(CCACHE ccache)
if(CCACHE AND NOT CMAKE_CXX_COMPILER_LAUNCHER)
  # Paths below the project are hashed relative to it, so that several checkouts share one cache.
  set(launcher ${CMAKE_COMMAND} -E env CCACHE_BASEDIR=${CMAKE_SOURCE_DIR} CCACHE_NOHASHDIR=1
      CCACHE_SLOPPINESS=pch_defines,time_macros,include_file_mtime,include_file_ctime ${CCACHE})
  set(CMAKE_C_COMPILER_LAUNCHER ${launcher})
  set(CMAKE_CXX_COMPILER_LAUNCHER ${launcher})
endif()

find_program(MOLD mold)
if(MOLD)
  add_link_options(-fuse-ld=mold)
endif()

# Adds each named folder that holds a CMakeLists.txt; without names, every such folder below the current one.
function(add_folders)
  set(folders ${ARGN})
  if(NOT folders)
    file(GLOB lists CONFIGURE_DEPENDS RELATIVE ${CMAKE_CURRENT_SOURCE_DIR} */CMakeLists.txt)
    list(TRANSFORM lists REPLACE "/CMakeLists.txt" "" OUTPUT_VARIABLE folders)
  endif()
  foreach(folder IN LISTS folders)
    if(EXISTS ${CMAKE_CURRENT_SOURCE_DIR}/${folder}/CMakeLists.txt)
      add_subdirectory(${folder})
    endif()
  endforeach()
endfunction()

# The standard headers that nearly every file includes, compiled once for all libraries and programs, and once more
# with GoogleTest for all tests.
function(lumora_precompiled_headers)
  set(headers algorithm array cmath cstdint cstring functional map memory optional set span sstream string string_view
      unordered_map utility vector)
  file(CONFIGURE OUTPUT ${CMAKE_BINARY_DIR}/pch.cpp CONTENT "")
  foreach(kind IN ITEMS lumora_pch lumora_tests_pch)
    add_library(${kind} OBJECT ${CMAKE_BINARY_DIR}/pch.cpp)
    if(kind STREQUAL lumora_tests_pch)
      list(APPEND headers gtest/gtest.h)
      target_link_libraries(${kind} PRIVATE GTest::gtest)
    endif()
    # No path of this checkout in the header itself, so that ccache shares it with others.
    list(TRANSFORM headers REPLACE "(.+)" "$<$<COMPILE_LANGUAGE:CXX>:<\\1$<ANGLE-R>>" OUTPUT_VARIABLE includes)
    target_precompile_headers(${kind} PRIVATE ${includes})
  endforeach()
endfunction()

# lumora_library(NAME [SHARED] [PUBLIC targets...] [PRIVATE targets...])
# The library made of all sources of the current folder, and its tests: every tests/*.cpp goes into the program
# NAME_tests. Headers are included by their path from src (yol/Utilities/ZAQPath.h) or from the project (ogl/core/...).
function(lumora_library name)
  cmake_parse_arguments(arg "SHARED" "" "PUBLIC;PRIVATE" ${ARGN})
  file(GLOB sources CONFIGURE_DEPENDS *.cpp *.c *.h)
  set(kind STATIC)
  if(arg_SHARED)
    set(kind SHARED)
  endif()
  add_library(${name} ${kind} ${sources})
  target_include_directories(${name} PUBLIC ${CMAKE_SOURCE_DIR}/src ${CMAKE_SOURCE_DIR})
  target_link_libraries(${name} PUBLIC ${arg_PUBLIC} PRIVATE ${arg_PRIVATE})
  set_target_properties(${name} PROPERTIES LINKER_LANGUAGE CXX)
  target_precompile_headers(${name} REUSE_FROM lumora_pch)
  lumora_tests(${name})
endfunction()

# lumora_program(NAME targets...): the program made of all sources of the current folder, in build/bin.
function(lumora_program name)
  file(GLOB sources CONFIGURE_DEPENDS *.cpp *.h)
  add_executable(${name} ${sources})
  target_include_directories(${name} PRIVATE ${CMAKE_SOURCE_DIR}/src ${CMAKE_SOURCE_DIR})
  target_link_libraries(${name} PRIVATE ${ARGN})
  target_precompile_headers(${name} REUSE_FROM lumora_pch)
endfunction()

# lumora_tests(NAME [targets...] [FOLDER folder]): the program NAME_tests of tests/*.cpp, or of another folder's *.cpp,
# linked with NAME and the targets.
# The tests find the folder of their fixtures as LUMORA_TEST_DATA and the built programs in LUMORA_BIN.
function(lumora_tests name)
  cmake_parse_arguments(arg "" "FOLDER" "" ${ARGN})
  if(NOT arg_FOLDER)
    set(arg_FOLDER tests)
  endif()
  file(GLOB tests CONFIGURE_DEPENDS ${arg_FOLDER}/*.cpp ${arg_FOLDER}/*.h)
  if(NOT tests)
    return()
  endif()
  add_executable(${name}_tests ${tests})
  target_include_directories(${name}_tests PRIVATE ${CMAKE_SOURCE_DIR}/src ${CMAKE_SOURCE_DIR})
  target_compile_definitions(${name}_tests PRIVATE
    LUMORA_TEST_DATA="${CMAKE_CURRENT_SOURCE_DIR}/${arg_FOLDER}" LUMORA_BIN="${CMAKE_BINARY_DIR}/bin")
  if(TARGET ${name})
    target_link_libraries(${name}_tests PRIVATE ${name})
  endif()
  target_link_libraries(${name}_tests PRIVATE ${arg_UNPARSED_ARGUMENTS} GTest::gtest_main)
  target_precompile_headers(${name}_tests REUSE_FROM lumora_tests_pch)
  set_target_properties(${name}_tests PROPERTIES RUNTIME_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/tests)
  add_test(NAME ${name} COMMAND ${name}_tests)
  set_tests_properties(${name} PROPERTIES TIMEOUT 300)
endfunction()

# The tests of NAME open windows: each run gets a screen of its own that nobody sees.
function(lumora_tests_need_display name)
  set_target_properties(${name}_tests PROPERTIES
    CROSSCOMPILING_EMULATOR "xvfb-run;-a;-s;-screen 0 1280x1024x24")
endfunction()

# lumora_perl_extension(PACKAGE targets...): the Perl package PACKAGE, as "perl -Ibuild/perl -MPACKAGE" finds it. Its
# parts stand in the current folder, named after the last word of PACKAGE: Validate.pm and Validate.xs for ZAQ::Validate.
# A typemap beside them says how arguments come from Perl.
function(lumora_perl_extension package)
  find_package(PerlLibs 5.36 REQUIRED)
  find_program(XSUBPP xsubpp REQUIRED)
  string(REPLACE "::" "/" path ${package})
  string(REPLACE "::" "_" target perl_${package})
  get_filename_component(name ${path} NAME)
  get_filename_component(outer ${path} DIRECTORY)
  set(perl ${CMAKE_BINARY_DIR}/perl)
  set(typemap ${CMAKE_CURRENT_SOURCE_DIR}/typemap)

  add_custom_command(OUTPUT ${name}.cpp
    COMMAND ${XSUBPP} -C++ -noprototypes -nolinenumbers -typemap ${typemap} -output ${name}.cpp
            ${CMAKE_CURRENT_SOURCE_DIR}/${name}.xs
    DEPENDS ${name}.xs ${typemap})
  add_library(${target} MODULE ${name}.cpp)
  target_include_directories(${target} PRIVATE ${CMAKE_SOURCE_DIR}/src)
  target_include_directories(${target} SYSTEM PRIVATE ${PERL_INCLUDE_PATH})
  separate_arguments(flags UNIX_COMMAND "${PERL_EXTRA_C_FLAGS}")
  target_compile_options(${target} PRIVATE ${flags} -Wno-unused)
  target_compile_definitions(${target} PRIVATE VERSION="${PROJECT_VERSION}" XS_VERSION="${PROJECT_VERSION}")
  target_link_libraries(${target} PRIVATE ${ARGN})
  set_target_properties(${target} PROPERTIES PREFIX "" OUTPUT_NAME ${name}
    LIBRARY_OUTPUT_DIRECTORY ${perl}/auto/${path})
  configure_file(${name}.pm ${perl}/${outer}/${name}.pm @ONLY)
endfunction()

# Each tests/*.t of the current folder is a test that runs with the built Perl packages.
function(lumora_perl_tests)
  if(LUMORA_SANITIZE) # the perl program is not built for it
    return()
  endif()
  file(GLOB scripts CONFIGURE_DEPENDS tests/*.t)
  foreach(script IN LISTS scripts)
    get_filename_component(name ${script} NAME_WE)
    add_test(NAME perl_${name} COMMAND ${PERL_EXECUTABLE} -w -I${CMAKE_BINARY_DIR}/perl ${script}
      WORKING_DIRECTORY ${CMAKE_SOURCE_DIR})
  endforeach()
endfunction()
