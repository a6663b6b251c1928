# Defines a module, which is one folder and one function prefix:
#
#   module(dgl SOURCES curve.cpp ... USES dot dmd TESTS curve_test.cpp ... TEST_USES ... SHARDS 4)
#
# This makes the static library `dgl` and, if there are TESTS, the program `dgl_test`. USES lists the
# modules and outside libraries whose headers the sources include, and TEST_USES those that only the
# tests need. SHARDS is the number of processes among which slow tests are divided.
function(module name)
  cmake_parse_arguments(M "" "SHARDS" "SOURCES;USES;TESTS;TEST_USES" ${ARGN})
  add_library(${name} STATIC ${M_SOURCES})
  target_link_libraries(${name} PUBLIC settings ${M_USES} PRIVATE watched)
  if(M_TESTS)
    test_program(${name} SOURCES ${M_TESTS} USES ${name} ${M_TEST_USES} SHARDS ${M_SHARDS})
  endif()
endfunction()

# Makes the program NAME_test. ctest runs it as the test NAME or, with SHARDS, as NAME.0, NAME.1, ...
#
# Tests are compiled without the undefined-behaviour sanitizer, which would make that take half as
# long again; the code that they test has it. All test programs share one precompiled header. Other
# code has none, since a file would then compile even if it forgot an include line.
function(test_program name)
  if(NOT BUILD_TESTING)
    return()
  endif()
  cmake_parse_arguments(T "" "SHARDS" "SOURCES;USES" ${ARGN})
  add_executable(${name}_test ${T_SOURCES})
  target_link_libraries(${name}_test PRIVATE settings ${T_USES} GTest::gtest_main GTest::gmock)
  target_precompile_headers(${name}_test REUSE_FROM test_headers)
  set_target_properties(${name}_test PROPERTIES UNITY_BUILD OFF)  # helpers of several tests have equal names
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
