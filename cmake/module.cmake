# One line of CMake for each module:
#
#   module(dgl SOURCES curve.cpp ... USES dot dmd TESTS curve_test.cpp ... TEST_USES ...)
#
# makes the static library `dgl` and, with TESTS, the program `dgl_test`. A module is one folder and
# one function prefix; USES lists the modules (or outside libraries) whose headers it includes.
function(module name)
  cmake_parse_arguments(M "" "" "SOURCES;USES;TESTS;TEST_USES" ${ARGN})
  add_library(${name} STATIC ${M_SOURCES})
  target_link_libraries(${name} PUBLIC settings ${M_USES})
  if(M_TESTS AND BUILD_TESTING)
    add_executable(${name}_test ${M_TESTS})
    target_link_libraries(${name}_test PRIVATE ${name} ${M_TEST_USES} GTest::gtest_main GTest::gmock)
    target_compile_definitions(${name}_test PRIVATE TESTDATA="${PROJECT_SOURCE_DIR}/testdata")
    add_test(NAME ${name} COMMAND ${name}_test)
  endif()
endfunction()
