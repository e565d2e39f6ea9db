# Tests with their plug-ins and helper programs are built in tests/, and benchmarks in benchmarks/. Both use
# the modules and settings of the product.

# These packages are only needed for tests and benchmarks. If they are missing, the product can still be
# built.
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

# test_program(name SOURCES file... LIBRARIES library...): a program that is started by tests, or by
# developers.
function(test_program name)
  cmake_parse_arguments(PROGRAM "" "" "SOURCES;LIBRARIES" ${ARGN})
  add_executable(${name} ${PROGRAM_SOURCES})
  target_link_libraries(${name} PRIVATE ${PROGRAM_LIBRARIES})
endfunction()

# test_module(name SOURCES file... LIBRARIES library...): a plug-in that tests load by name. It isn't
# registered in the settings.
function(test_module name)
  loadable_library(${name} ${ARGN})
endfunction()

# component_tests(name SOURCES file... LIBRARIES library...): a test program. ctest runs each of its tests
# separately. ASAN_OPTIONS turns off a feature of the leak checker that sometimes crashed after a test,
# because it made wrong assumptions about thread-local memory. LC_ALL makes sure that messages are in English,
# regardless of the developer's language.
function(component_tests name)
  test_program(${name} ${ARGN})
  target_link_libraries(${name} PRIVATE GTest::gmock GTest::gtest_main)
  add_dependencies(${name} tavenu4)  # needed for messages that are identified by number
  gtest_discover_tests(${name} DISCOVERY_MODE PRE_TEST DISCOVERY_TIMEOUT 60 PROPERTIES TIMEOUT 300
                       ENVIRONMENT ASAN_OPTIONS=intercept_tls_get_addr=0
                       ENVIRONMENT_MODIFICATION LC_ALL=set:C.UTF-8)
endfunction()

# benchmark_program(name library...): builds name.cpp, with the main function of Google Benchmark if the file
# has none. In the build with sanitizers, the program isn't built by default, because its times would be
# meaningless.
function(benchmark_program name)
  add_executable(${name} ${name}.cpp)
  target_link_libraries(${name} PRIVATE ${ARGN} benchmark::benchmark benchmark::benchmark_main)
  set_target_properties(${name} PROPERTIES RUNTIME_OUTPUT_DIRECTORY ${PROJECT_BINARY_DIR}/benchmarks
                                           EXCLUDE_FROM_ALL ${SANITIZE})
endfunction()
