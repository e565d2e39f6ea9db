# Tests with their plug-ins and helper programs, in tests/, and benchmarks, in benchmarks/. Both find the modules and
# settings of the product.

# The product builds without the packages that only these need; they are then left out.
find_package(GTest QUIET)
find_package(benchmark QUIET)
find_package(SQLite3 QUIET)
foreach(library GTest::gtest GTest::gmock GTest::gtest_main benchmark::benchmark benchmark::benchmark_main
                SQLite::SQLite3)
  if(NOT TARGET ${library})
    add_library(${library} INTERFACE IMPORTED)
  endif()
endforeach()
include(GoogleTest)

foreach(folder tests benchmarks)
  file(MAKE_DIRECTORY ${PROJECT_BINARY_DIR}/${folder})
  file(CREATE_LINK ../bin/settings ${PROJECT_BINARY_DIR}/${folder}/settings SYMBOLIC)
endforeach()

# test_program(name SOURCES file... LIBRARIES library...): a program that tests start, or a developer by hand.
function(test_program name)
  cmake_parse_arguments(PROGRAM "" "" "SOURCES;LIBRARIES" ${ARGN})
  add_executable(${name} ${PROGRAM_SOURCES})
  target_link_libraries(${name} PRIVATE ${PROGRAM_LIBRARIES})
endfunction()

# test_module(name SOURCES file... LIBRARIES library...): a plug-in that tests load by name. It is not registered.
function(test_module name)
  loadable_library(${name} ${ARGN})
endfunction()

# component_tests(name SOURCES file... LIBRARIES library...): a test program whose cases ctest runs one by one. The option
# keeps the leak checker from a wrong guess about thread-local memory, which now and then crashed it after a test.
# Messages are compared in English, whatever the language of the developer's desktop.
function(component_tests name)
  test_program(${name} ${ARGN})
  target_link_libraries(${name} PRIVATE GTest::gmock GTest::gtest_main)
  add_dependencies(${name} tavenu4)  # the numbered messages
  gtest_discover_tests(${name} DISCOVERY_MODE PRE_TEST DISCOVERY_TIMEOUT 60 PROPERTIES TIMEOUT 300
                       ENVIRONMENT ASAN_OPTIONS=intercept_tls_get_addr=0
                       ENVIRONMENT_MODIFICATION LC_ALL=set:C.UTF-8)
endfunction()

# benchmark_program(name library...): name.cpp, with Google Benchmark's main unless it has its own. Under the
# sanitizers there is nothing to measure.
function(benchmark_program name)
  add_executable(${name} ${name}.cpp)
  target_link_libraries(${name} PRIVATE ${ARGN} benchmark::benchmark benchmark::benchmark_main)
  set_target_properties(${name} PROPERTIES RUNTIME_OUTPUT_DIRECTORY ${PROJECT_BINARY_DIR}/benchmarks
                                           EXCLUDE_FROM_ALL ${SANITIZE})
endfunction()
