# The product: all modules and programs in bin/

# Libraries and programs search for modules in their own folder. This path is stored as RPATH instead of
# RUNPATH, because the RPATH of a program also applies when its libraries load other libraries. So if a test
# program uses the product's modules, they find the plug-ins in the folder of the test program.
set(CMAKE_BUILD_WITH_INSTALL_RPATH ON)
set(CMAKE_INSTALL_RPATH "$ORIGIN;$ORIGIN/../bin")
add_link_options(-Wl,--disable-new-dtags)

# build_tool(name SOURCES file... LIBRARIES library...): a program that is only used during the build.
function(build_tool name)
  cmake_parse_arguments(TOOL "" "" "SOURCES;LIBRARIES" ${ARGN})
  add_executable(${name} ${TOOL_SOURCES})
  target_link_libraries(${name} PRIVATE ${TOOL_LIBRARIES})
  set_target_properties(${name} PROPERTIES RUNTIME_OUTPUT_DIRECTORY ${PROJECT_BINARY_DIR}/tools)
endfunction()

function(loadable_library name)
  cmake_parse_arguments(MODULE "" "" "SOURCES;LIBRARIES" ${ARGN})
  add_library(${name} SHARED ${MODULE_SOURCES})
  set_target_properties(${name} PROPERTIES PREFIX "" DEFINE_SYMBOL "")
  target_link_libraries(${name} PRIVATE ${MODULE_LIBRARIES})
  target_link_options(${name} PRIVATE -Wl,-Bsymbolic -Wl,--exclude-libs,ALL)
endfunction()

include(${CMAKE_CURRENT_LIST_DIR}/descriptions.cmake)

add_custom_target(product)
function(add_to_product name)
  set_target_properties(${name} PROPERTIES RUNTIME_OUTPUT_DIRECTORY ${PRODUCT_FOLDER}
                                           LIBRARY_OUTPUT_DIRECTORY ${PRODUCT_FOLDER} INSTALL_RPATH "$ORIGIN")
  add_dependencies(product ${name})
  set_property(TARGET product APPEND PROPERTY BUILT_FILES $<TARGET_FILE:${name}>)
  set_property(GLOBAL APPEND PROPERTY PRODUCT_TARGETS ${name})
endfunction()

# module(name SOURCES file... LIBRARIES library...): a shared library that other programs and libraries in the
# same folder load by name. The name must be in lowercase. After the library has been built, it is registered
# in the settings in the same folder.
function(module name)
  loadable_library(${name} ${ARGN})
  describe_library(${name})
  add_to_product(${name})
  if(NOT TARGET register_module)
    build_tool(register_module SOURCES ${PROJECT_SOURCE_DIR}/tools/register_module.cpp LIBRARIES platform)
  endif()
  add_dependencies(${name} register_module)
  add_custom_command(TARGET ${name} POST_BUILD
                     COMMAND ${CMAKE_COMMAND} -E env --unset=BRIXA_SETTINGS $<TARGET_FILE:register_module>
                             $<TARGET_FILE:${name}> VERBATIM)
endfunction()

# program(name [REGISTERS] SOURCES file... LIBRARIES library...): a program for users, with a manual page in
# name.1. With REGISTERS, the program is started with -RegServer after it has been built or installed, so that
# it adds itself to the settings.
function(program name)
  cmake_parse_arguments(PROGRAM "REGISTERS" "" "SOURCES;LIBRARIES" ${ARGN})
  add_executable(${name} ${PROGRAM_SOURCES})
  target_link_libraries(${name} PRIVATE ${PROGRAM_LIBRARIES})
  add_to_product(${name})
  install(FILES ${name}.1 DESTINATION ${CMAKE_INSTALL_MANDIR}/man1)
  if(PROGRAM_REGISTERS)
    set_property(GLOBAL APPEND PROPERTY PRODUCT_REGISTERING_PROGRAMS ${name})
    add_custom_command(TARGET ${name} POST_BUILD
                       COMMAND ${CMAKE_COMMAND} -E env --unset=BRIXA_SETTINGS $<TARGET_FILE:${name}> -RegServer
                       VERBATIM)
  endif()
endfunction()

# The target `name_clashes` fails if a library or program contains two different types with the same name. The
# linker would silently use the code of one type for both. To detect this, each library and program is linked
# a second time with link-time optimization. This link exports no symbols, so no code is generated.
function(check_name_clashes)
  if(SANITIZE)
    return()
  endif()
  add_custom_target(name_clashes)
  file(CONFIGURE OUTPUT ${PROJECT_BINARY_DIR}/no_exports.map CONTENT "{ local: *; };\n")
  get_property(targets GLOBAL PROPERTY PRODUCT_TARGETS)
  foreach(target ${targets})
    get_target_property(objects ${target} SOURCES)
    list(FILTER objects INCLUDE REGEX "TARGET_OBJECTS")
    get_target_property(libraries ${target} LINK_LIBRARIES)
    if(NOT libraries)
      continue()  # the library contains only resources and no code
    endif()
    set(check ${target}_name_clashes)
    add_library(${check} MODULE EXCLUDE_FROM_ALL $<TARGET_OBJECTS:${target}> ${objects})
    target_link_libraries(${check} PRIVATE ${libraries})
    set_target_properties(${check} PROPERTIES
        LINKER_LANGUAGE CXX LIBRARY_OUTPUT_DIRECTORY ${PROJECT_BINARY_DIR}/name_clashes.dir
        LINK_OPTIONS "-flto;-flto-partition=one;-Wno-stringop-overflow;-Werror=odr;-Werror=lto-type-mismatch;-Wl,--version-script=${PROJECT_BINARY_DIR}/no_exports.map")
    add_dependencies(name_clashes ${check})
  endforeach()
endfunction()
