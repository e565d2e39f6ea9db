# resources(target file...): converts text files and tables to resources in a library. Programs that have
# loaded the library find them by number or name (platform/embedded_resource.h). The file formats are
# described in tools/resource_compiler.cpp.
function(resources target)
  set(files)
  foreach(file ${ARGN})
    get_filename_component(path ${file} ABSOLUTE)
    list(APPEND files ${path})
  endforeach()
  if(target MATCHES "deu4$")  # add the German translations of operating system errors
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

# Generates headers that define constants for the IDs of messages and other texts. For example, the header
# "reader/view/files/strings.enu.h" contains the names that are assigned in reader/view/files/strings.enu.txt.
# All components that can use common/ can include these headers.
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

# module_resources(prefix file...): adds a component's files to the resource modules <prefix>enu4 and
# <prefix>deu4. Files named *.enu.txt are only added to the English module, *.deu.* only to the German one,
# and all others to both.
function(module_resources prefix)
  set_property(GLOBAL APPEND PROPERTY RESOURCE_PREFIXES ${prefix})
  foreach(file ${ARGN})
    get_filename_component(path ${file} ABSOLUTE)
    set_property(GLOBAL APPEND PROPERTY RESOURCES_${prefix} ${path})
  endforeach()
endfunction()

# Creates the resource modules and their tests. Must be called after all components have added their files.
function(make_resource_modules)
  get_property(prefixes GLOBAL PROPERTY RESOURCE_PREFIXES)
  list(REMOVE_DUPLICATES prefixes)
  foreach(prefix ${prefixes})
    foreach(language enu deu)
      get_property(files GLOBAL PROPERTY RESOURCES_${prefix})
      list(REMOVE_DUPLICATES files)
      if(language STREQUAL enu)  # the German module also needs the English files, because they assign names
                                 # to the text IDs
        list(FILTER files EXCLUDE REGEX "\\.deu\\.[^/]*$")
      endif()
      module(${prefix}${language}4 LIBRARIES platform)
      resources(${prefix}${language}4 ${files})
    endforeach()
    forms_test(${prefix})
  endforeach()
endfunction()

# forms_test(prefix): creates the test <prefix>_forms_tests, which opens every dialog in <prefix>enu4 and
# <prefix>deu4, and compares the English and the German texts. If DESK_PICTURES is set to a folder, the test
# saves a picture of each dialog there.
function(forms_test prefix)
  component_tests(${prefix}_forms_tests SOURCES ${PROJECT_SOURCE_DIR}/platform/desk/testing/checks/forms_check.cpp
                  LIBRARIES desk_testing Qt6::Widgets)
  add_dependencies(${prefix}_forms_tests ${prefix}enu4 ${prefix}deu4)
endfunction()
