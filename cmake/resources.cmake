# resources(target file...): builds readable texts and tables into a library, where anybody who has loaded it
# finds them by number or name (platform/resource.h). tools/resource_compiler.cpp describes the files.
function(resources target)
  if(NOT TARGET resource_compiler)
    add_executable(resource_compiler ${PROJECT_SOURCE_DIR}/tools/resource_compiler.cpp)
    target_link_libraries(resource_compiler PRIVATE platform)
  endif()
  set(files)
  foreach(file ${ARGN})
    get_filename_component(path ${file} ABSOLUTE)
    list(APPEND files ${path})
  endforeach()
  set(output ${CMAKE_CURRENT_BINARY_DIR}/${target}_resources.cpp)
  add_custom_command(OUTPUT ${output}
                     COMMAND resource_compiler ${output} ${files}
                     DEPENDS resource_compiler ${files})
  target_sources(${target} PRIVATE ${output})
endfunction()
