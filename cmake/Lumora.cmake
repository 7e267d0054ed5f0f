# How every folder of Lumora is built: a few functions and the settings that they share.

# -fPIC and -pthread stand here for libraries and programs alike: a precompiled header serves only equal flags.
add_compile_options(-fPIC -pthread -Wall -Wextra -Wpedantic -Werror)
if(CMAKE_CXX_COMPILER_ID STREQUAL GNU AND CMAKE_CXX_COMPILER_VERSION VERSION_LESS 13)
  # This compiler takes harmless uses of std::string and std::vector for writes beyond their end.
  add_compile_options(-Wno-restrict -Wno-array-bounds -Wno-stringop-overflow)
endif()
add_link_options(-pthread)
if(LUMORA_SANITIZE)
  add_compile_options(-O1 -g1 -fsanitize=address,undefined -fno-sanitize-recover=undefined -fno-omit-frame-pointer)
  if(CMAKE_CXX_COMPILER_ID STREQUAL GNU)
    add_compile_options(-Wno-maybe-uninitialized) # with these checks it is wrong about std::function
  endif()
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

# What every program links, those of the tests too.
add_library(lumora_runtime INTERFACE)
if(LUMORA_SANITIZE)
  add_library(lumora_keep_libraries OBJECT ${CMAKE_CURRENT_LIST_DIR}/keepLibraries.cpp)
  target_link_libraries(lumora_runtime INTERFACE $<TARGET_OBJECTS:lumora_keep_libraries>)
  target_link_options(lumora_runtime INTERFACE LINKER:--export-dynamic-symbol=dlclose)
endif()

# What programs and benchmarks link, but no tests.
add_library(lumora_allocator INTERFACE)
if(NOT LUMORA_SANITIZE)
  find_library(JEMALLOC jemalloc_pic REQUIRED)
  add_library(lumora_allocator_settings OBJECT ${CMAKE_CURRENT_LIST_DIR}/allocator.cpp)
  target_link_libraries(lumora_allocator INTERFACE $<TARGET_OBJECTS:lumora_allocator_settings> ${JEMALLOC})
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

# Code that only waits for Qt or for what it tests gains nothing from the optimiser, and builds twice as fast without.
set(LUMORA_GUI_OPTIMISATION $<$<CONFIG:Release>:-Og>)
set(LUMORA_TESTS_OPTIMISATION $<$<CONFIG:Release>:-O0>)

function(lumora_precompiled_header name)
  cmake_parse_arguments(arg "" "" "HEADERS;OPTIONS;LIBRARIES" ${ARGN})
  add_library(${name} OBJECT ${CMAKE_BINARY_DIR}/pch.cpp)
  target_link_libraries(${name} PRIVATE ${arg_LIBRARIES})
  target_compile_options(${name} PRIVATE ${arg_OPTIONS})
  # No path of this checkout in the header itself, so that ccache shares it with others.
  list(TRANSFORM arg_HEADERS REPLACE "(.+)" "$<$<COMPILE_LANGUAGE:CXX>:<\\1$<ANGLE-R>>")
  target_precompile_headers(${name} PRIVATE ${arg_HEADERS})
endfunction()

# The headers that nearly every file includes, compiled once: for libraries and programs, for those of the GUI, and for
# the tests of both.
function(lumora_precompiled_headers)
  set(std algorithm array cmath cstdint cstring functional map memory optional set span sstream string string_view
      unordered_map utility vector)
  set(qt QAction QApplication QBoxLayout QCheckBox QComboBox QDialog QDialogButtonBox QDir QFileInfo QGridLayout
      QGroupBox QLabel QLineEdit QMainWindow QMenu QMessageBox QPainter QPointer QPushButton QRadioButton
      QRegularExpression QString QStringList QTabWidget QTimer QToolButton QTreeWidget QWidget)
  file(CONFIGURE OUTPUT ${CMAKE_BINARY_DIR}/pch.cpp CONTENT "")
  add_library(lumora_qt INTERFACE)
  target_link_libraries(lumora_qt INTERFACE Qt6::Widgets)
  target_compile_definitions(lumora_qt INTERFACE QT_NO_EMIT) # "emit" is a name in oneTBB: write Q_EMIT

  lumora_precompiled_header(lumora_pch HEADERS ${std})
  lumora_precompiled_header(lumora_tests_pch HEADERS ${std} gtest/gtest.h
    OPTIONS ${LUMORA_TESTS_OPTIMISATION})
  lumora_precompiled_header(lumora_gui_pch HEADERS ${std} ${qt} OPTIONS ${LUMORA_GUI_OPTIMISATION} LIBRARIES lumora_qt)
  lumora_precompiled_header(lumora_gui_tests_pch HEADERS ${std} ${qt} gtest/gtest.h
    OPTIONS ${LUMORA_TESTS_OPTIMISATION} LIBRARIES lumora_qt)
endfunction()

# What a target shares with its kind. GUI: it is written with Qt Widgets, and may declare signals.
function(lumora_settings target gui)
  if(gui)
    target_link_libraries(${target} PUBLIC lumora_qt)
    target_compile_options(${target} PRIVATE ${LUMORA_GUI_OPTIMISATION})
    target_precompile_headers(${target} REUSE_FROM lumora_gui_pch)
    set_target_properties(${target} PROPERTIES AUTOMOC ON AUTOGEN_ORIGIN_DEPENDS OFF)
  else()
    target_precompile_headers(${target} REUSE_FROM lumora_pch)
  endif()
  target_include_directories(${target} PUBLIC ${CMAKE_SOURCE_DIR}/src ${CMAKE_SOURCE_DIR})
endfunction()

# lumora_library(NAME [SHARED] [GUI] [PUBLIC targets...] [PRIVATE targets...])
# The library made of all sources of the current folder, and its tests: every tests/*.cpp goes into the program
# NAME_tests. Headers are included by their path from src (yol/Utilities/ZAQPath.h) or from the project (ogl/core/...).
function(lumora_library name)
  cmake_parse_arguments(arg "SHARED;GUI" "" "PUBLIC;PRIVATE" ${ARGN})
  file(GLOB sources CONFIGURE_DEPENDS *.cpp *.c *.h)
  set(kind STATIC)
  if(arg_SHARED)
    set(kind SHARED)
  endif()
  add_library(${name} ${kind} ${sources})
  target_link_libraries(${name} PUBLIC ${arg_PUBLIC} PRIVATE ${arg_PRIVATE})
  set_target_properties(${name} PROPERTIES LINKER_LANGUAGE CXX)
  lumora_settings(${name} ${arg_GUI})
  if(arg_GUI)
    lumora_tests(${name} GUI)
  else()
    lumora_tests(${name})
  endif()
endfunction()

# lumora_program(NAME [GUI] [NOT_INSTALLED] targets...): the program made of all sources of the current folder, in
# build/bin.
function(lumora_program name)
  cmake_parse_arguments(arg "GUI;NOT_INSTALLED" "" "" ${ARGN})
  file(GLOB sources CONFIGURE_DEPENDS *.cpp *.h)
  add_executable(${name} ${sources})
  target_link_libraries(${name} PRIVATE ${arg_UNPARSED_ARGUMENTS} lumora_runtime lumora_allocator)
  lumora_settings(${name} ${arg_GUI})
  if(NOT arg_NOT_INSTALLED)
    install(TARGETS ${name})
  endif()
endfunction()

# lumora_tests(NAME [GUI] [targets...] [FOLDER folder]): the program NAME_tests of tests/*.cpp, or of another folder's
# *.cpp, linked with NAME and the targets. Those of the GUI get Qt Test and a screen.
# The tests find the folder of their fixtures as LUMORA_TEST_DATA and the built programs in LUMORA_BIN; a folder to
# write to comes from testing/TestFolder.h.
function(lumora_tests name)
  cmake_parse_arguments(arg "GUI" "FOLDER" "" ${ARGN})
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
  # By their plain names, so that the programs can be configured and built where GoogleTest is not installed.
  target_link_libraries(${name}_tests PRIVATE ${arg_UNPARSED_ARGUMENTS} lumora_runtime YOLArchive -lgtest_main -lgtest)
  target_compile_options(${name}_tests PRIVATE ${LUMORA_TESTS_OPTIMISATION})
  if(arg_GUI)
    target_link_libraries(${name}_tests PRIVATE lumora_qt Qt6::Test)
    target_precompile_headers(${name}_tests REUSE_FROM lumora_gui_tests_pch)
    lumora_tests_need_display(${name})
  else()
    target_precompile_headers(${name}_tests REUSE_FROM lumora_tests_pch)
  endif()
  set_target_properties(${name}_tests PROPERTIES RUNTIME_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/tests)
  add_test(NAME ${name} COMMAND ${name}_tests)
  set_tests_properties(${name} PROPERTIES TIMEOUT 900)
  if(LUMORA_SANITIZE)
    set_tests_properties(${name} PROPERTIES TIMEOUT 3600)
    set_property(TARGET ${name}_tests APPEND PROPERTY CROSSCOMPILING_EMULATOR
      ${CMAKE_SOURCE_DIR}/scripts/with-sanitizers)
  endif()
endfunction()

# The tests of NAME open windows: each run gets a screen of its own that nobody sees.
function(lumora_tests_need_display name)
  set_property(TARGET ${name}_tests APPEND PROPERTY CROSSCOMPILING_EMULATOR ${CMAKE_SOURCE_DIR}/scripts/with-screen)
endfunction()

# The test NAME_floors: the areas below src include each other only as floors.txt of the current folder says.
function(lumora_floors name)
  add_test(NAME ${name}_floors COMMAND ${CMAKE_SOURCE_DIR}/scripts/check-floors ${CMAKE_CURRENT_SOURCE_DIR})
endfunction()

# The test "links": no source includes a library that its own doesn't link. To be called when all targets are there.
function(lumora_check_links)
  set(folders ${CMAKE_CURRENT_SOURCE_DIR})
  set(lines "")
  while(folders)
    list(POP_FRONT folders folder)
    get_property(below DIRECTORY ${folder} PROPERTY SUBDIRECTORIES)
    list(APPEND folders ${below})
    get_property(targets DIRECTORY ${folder} PROPERTY BUILDSYSTEM_TARGETS)
    foreach(target IN LISTS targets)
      get_target_property(type ${target} TYPE)
      if(type MATCHES "STATIC|SHARED|EXECUTABLE" AND NOT target MATCHES "_tests$")
        get_target_property(links ${target} LINK_LIBRARIES)
        get_target_property(hands_on ${target} INTERFACE_LINK_LIBRARIES)
        string(APPEND lines "${target}\t${folder}\t${links}\t${hands_on}\n")
      endif()
    endforeach()
  endwhile()
  file(CONFIGURE OUTPUT ${CMAKE_BINARY_DIR}/links.txt CONTENT "${lines}")
  add_test(NAME links COMMAND scripts/check-links ${CMAKE_BINARY_DIR}/links.txt WORKING_DIRECTORY ${CMAKE_SOURCE_DIR})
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
  install(TARGETS ${target} DESTINATION lib/perl/auto/${path})
  install(FILES ${perl}/${outer}/${name}.pm DESTINATION lib/perl/${outer})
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
