# One line of CMake for each module:
#
#   module(dgl SOURCES curve.cpp ... USES dot dmd TESTS curve_test.cpp ... TEST_USES ... SHARDS 4)
#
# makes the static library `dgl` and, with TESTS, the program `dgl_test`. A module is one folder and
# one function prefix; USES lists the modules (or outside libraries) whose headers it includes. Slow
# tests run in several processes, as many as SHARDS says.
function(module name)
  cmake_parse_arguments(M "" "SHARDS" "SOURCES;USES;TESTS;TEST_USES" ${ARGN})
  add_library(${name} STATIC ${M_SOURCES})
  target_link_libraries(${name} PUBLIC settings ${M_USES} PRIVATE watched)
  if(M_TESTS)
    test_program(${name} SOURCES ${M_TESTS} USES ${name} ${M_TEST_USES} SHARDS ${M_SHARDS})
  endif()
endfunction()

# The program NAME_test and the test NAME, or NAME.0, NAME.1, ...
#
# The undefined-behaviour sanitizer watches the code that is tested, not the tests: they would take
# half as long again to compile. One precompiled header serves all of them. Other code has none, so
# that each file goes on including what it uses.
function(test_program name)
  if(NOT BUILD_TESTING)
    return()
  endif()
  cmake_parse_arguments(T "" "SHARDS" "SOURCES;USES" ${ARGN})
  add_executable(${name}_test ${T_SOURCES})
  target_link_libraries(${name}_test PRIVATE settings ${T_USES} GTest::gtest_main GTest::gmock)
  target_compile_definitions(${name}_test PRIVATE TESTDATA="${PROJECT_SOURCE_DIR}/testdata")
  target_precompile_headers(${name}_test REUSE_FROM test_headers)
  set_target_properties(${name}_test PROPERTIES UNITY_BUILD OFF)  # their helpers share names
  if(NOT T_SHARDS)
    add_test(NAME ${name} COMMAND ${name}_test)
    return()
  endif()
  math(EXPR last "${T_SHARDS} - 1")
  foreach(shard RANGE ${last})
    add_test(NAME ${name}.${shard} COMMAND ${name}_test)
    set_tests_properties(${name}.${shard} PROPERTIES
      ENVIRONMENT "GTEST_TOTAL_SHARDS=${T_SHARDS};GTEST_SHARD_INDEX=${shard}")
  endforeach()
endfunction()
