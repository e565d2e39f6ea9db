# component(name DEPENDS component... [LIBRARIES library...])
#
# Builds a static library from the source files in the current folder, and a test program from the *_test.cpp
# files. A component can include headers only from the components that it lists. To enforce this, each
# component has its own include path, which contains only the component's folder.
function(component name)
  cmake_parse_arguments(COMPONENT "" "" "DEPENDS;LIBRARIES" ${ARGN})
  file(GLOB sources CONFIGURE_DEPENDS *.cpp)
  file(GLOB tests CONFIGURE_DEPENDS *_test.cpp)
  if(tests)
    list(REMOVE_ITEM sources ${tests})
  endif()

  file(RELATIVE_PATH folder ${PROJECT_SOURCE_DIR} ${CMAKE_CURRENT_SOURCE_DIR})
  set(view ${PROJECT_BINARY_DIR}/components/${name})
  get_filename_component(parent ${view}/${folder} DIRECTORY)
  file(MAKE_DIRECTORY ${parent})
  if(NOT EXISTS ${view}/${folder})
    file(CREATE_LINK ${CMAKE_CURRENT_SOURCE_DIR} ${view}/${folder} SYMBOLIC)
  endif()

  if(sources)
    add_library(${name} STATIC ${sources})
    target_include_directories(${name} PUBLIC ${view})
    target_link_libraries(${name} PUBLIC ${COMPONENT_DEPENDS} ${COMPONENT_LIBRARIES})
    if(COMPONENT_DEPENDS)  # text_names runs a tool that is linked to the lowest component, so that component
                           # can't depend on text_names
      add_dependencies(${name} text_names)
    endif()
  else()
    add_library(${name} INTERFACE)
    target_include_directories(${name} INTERFACE ${view})
    target_link_libraries(${name} INTERFACE ${COMPONENT_DEPENDS} ${COMPONENT_LIBRARIES})
  endif()

  if(tests)
    component_tests(${name}_tests SOURCES ${tests} LIBRARIES ${name})
  endif()
endfunction()

# interface_component(name HEADERS file... DEPENDS component...): makes headers from a component in a higher
# layer available to other components.
function(interface_component name)
  cmake_parse_arguments(COMPONENT "" "" "HEADERS;DEPENDS" ${ARGN})
  set(view ${PROJECT_BINARY_DIR}/components/${name})
  foreach(header ${COMPONENT_HEADERS})
    get_filename_component(parent ${view}/${header} DIRECTORY)
    file(MAKE_DIRECTORY ${parent})
    if(NOT EXISTS ${view}/${header})
      file(CREATE_LINK ${PROJECT_SOURCE_DIR}/${header} ${view}/${header} SYMBOLIC)
    endif()
  endforeach()
  add_library(${name} INTERFACE)
  target_include_directories(${name} INTERFACE ${view})
  target_link_libraries(${name} INTERFACE ${COMPONENT_DEPENDS})
endfunction()
