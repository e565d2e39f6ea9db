# room(name DEPENDS room... [LIBRARIES library...])
#
# One static library of the folder's sources, and beside it one test program of its *_test.cpp files.
# A room sees the headers of the rooms that it names, and no others: each has an include root of its own
# that shows just its folder.
function(room name)
  cmake_parse_arguments(ROOM "" "" "DEPENDS;LIBRARIES" ${ARGN})
  file(GLOB sources CONFIGURE_DEPENDS *.cpp)
  file(GLOB tests CONFIGURE_DEPENDS *_test.cpp)
  if(tests)
    list(REMOVE_ITEM sources ${tests})
  endif()

  file(RELATIVE_PATH folder ${PROJECT_SOURCE_DIR} ${CMAKE_CURRENT_SOURCE_DIR})
  set(view ${PROJECT_BINARY_DIR}/rooms/${name})
  get_filename_component(parent ${view}/${folder} DIRECTORY)
  file(MAKE_DIRECTORY ${parent})
  if(NOT EXISTS ${view}/${folder})
    file(CREATE_LINK ${CMAKE_CURRENT_SOURCE_DIR} ${view}/${folder} SYMBOLIC)
  endif()

  if(sources)
    add_library(${name} STATIC ${sources})
    target_include_directories(${name} PUBLIC ${view})
    target_link_libraries(${name} PUBLIC ${ROOM_DEPENDS} ${ROOM_LIBRARIES})
    if(ROOM_DEPENDS)  # the lowest room is part of the compiler that makes them
      add_dependencies(${name} text_names)
    endif()
  else()
    add_library(${name} INTERFACE)
    target_include_directories(${name} INTERFACE ${view})
    target_link_libraries(${name} INTERFACE ${ROOM_DEPENDS} ${ROOM_LIBRARIES})
  endif()

  if(tests)
    room_tests(${name}_tests SOURCES ${tests} LIBRARIES ${name})
  endif()
endfunction()

# interface_room(name HEADERS file... DEPENDS room...): headers of a higher room that other rooms build to.
function(interface_room name)
  cmake_parse_arguments(ROOM "" "" "HEADERS;DEPENDS" ${ARGN})
  set(view ${PROJECT_BINARY_DIR}/rooms/${name})
  foreach(header ${ROOM_HEADERS})
    get_filename_component(parent ${view}/${header} DIRECTORY)
    file(MAKE_DIRECTORY ${parent})
    if(NOT EXISTS ${view}/${header})
      file(CREATE_LINK ${PROJECT_SOURCE_DIR}/${header} ${view}/${header} SYMBOLIC)
    endif()
  endforeach()
  add_library(${name} INTERFACE)
  target_include_directories(${name} INTERFACE ${view})
  target_link_libraries(${name} INTERFACE ${ROOM_DEPENDS})
endfunction()
