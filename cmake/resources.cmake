# resources(target file...): builds readable texts and tables into a library, where anybody who has loaded it
# finds them by number or name (platform/resource.h). tools/resource_compiler.cpp describes the files.
function(resources target)
  set(files)
  foreach(file ${ARGN})
    get_filename_component(path ${file} ABSOLUTE)
    list(APPEND files ${path})
  endforeach()
  if(target MATCHES "deu4$")  # what the system says of its errors
    list(APPEND files ${PROJECT_SOURCE_DIR}/platform/error_text.deu.txt)
  endif()
  set(output ${CMAKE_CURRENT_BINARY_DIR}/${target}_resources.cpp)
  add_custom_command(OUTPUT ${output}
                     COMMAND resource_compiler ${output} ${files}
                     DEPENDS resource_compiler ${files}
                     DEPFILE ${output}.d VERBATIM)
  target_sources(${target} PRIVATE ${output})
  list(FILTER files INCLUDE REGEX "enu[./].*txt$")
  set_property(GLOBAL APPEND PROPERTY ENGLISH_TEXTS ${files})
endfunction()

# Makes the headers with the names of texts: code includes "reader/view/files/strings.enu.h" for the names that
# reader/view/files/strings.enu.txt gives. Every component that sees common/ sees them.
function(make_text_names)
  file(GLOB parts ${PROJECT_SOURCE_DIR}/tools/resources/*.cpp)
  build_tool(resource_compiler SOURCES ${PROJECT_SOURCE_DIR}/tools/resource_compiler.cpp ${parts} LIBRARIES platform)
  get_property(files GLOBAL PROPERTY ENGLISH_TEXTS)
  list(REMOVE_DUPLICATES files)
  set(headers)
  foreach(file ${files})
    cmake_path(IS_PREFIX PROJECT_BINARY_DIR ${file} isMade)
    if(isMade)
      continue()
    endif()
    file(RELATIVE_PATH name ${PROJECT_SOURCE_DIR} ${file})
    string(REGEX REPLACE "txt$" "h" header ${PROJECT_BINARY_DIR}/components/common/${name})
    get_filename_component(folder ${header} DIRECTORY)
    file(MAKE_DIRECTORY ${folder})
    add_custom_command(OUTPUT ${header} COMMAND resource_compiler ${header} ${file}
                       DEPENDS resource_compiler ${file} VERBATIM)
    list(APPEND headers ${header})
  endforeach()
  add_custom_target(text_names DEPENDS ${headers})
endfunction()

# module_resources(prefix file...): adds a component's files to the resource modules <prefix>enu4 and <prefix>deu4.
# A file named *.enu.txt goes into the English one, *.deu.* into the German one, any other into both.
function(module_resources prefix)
  set_property(GLOBAL APPEND PROPERTY RESOURCE_PREFIXES ${prefix})
  foreach(file ${ARGN})
    get_filename_component(path ${file} ABSOLUTE)
    set_property(GLOBAL APPEND PROPERTY RESOURCES_${prefix} ${path})
  endforeach()
endfunction()

# Makes those modules and their tests, when all components have named their files.
function(make_resource_modules)
  get_property(prefixes GLOBAL PROPERTY RESOURCE_PREFIXES)
  list(REMOVE_DUPLICATES prefixes)
  foreach(prefix ${prefixes})
    foreach(language enu deu)
      get_property(files GLOBAL PROPERTY RESOURCES_${prefix})
      list(REMOVE_DUPLICATES files)
      if(language STREQUAL enu)  # the German one finds the names of texts in the English files
        list(FILTER files EXCLUDE REGEX "\\.deu\\.[^/]*$")
      endif()
      module(${prefix}${language}4 LIBRARIES platform)
      resources(${prefix}${language}4 ${files})
    endforeach()
    forms_test(${prefix})
  endforeach()
endfunction()

# forms_test(prefix): the test <prefix>_forms_tests, which opens every dialog of the modules <prefix>enu4 and
# <prefix>deu4 and compares their texts. With DESK_PICTURES=folder it saves a picture of each dialog.
function(forms_test prefix)
  component_tests(${prefix}_forms_tests SOURCES ${PROJECT_SOURCE_DIR}/platform/desk/testing/checks/forms_check.cpp
                  LIBRARIES desk_testing Qt6::Widgets)
  add_dependencies(${prefix}_forms_tests ${prefix}enu4 ${prefix}deu4)
endfunction()
