# Runs when the product has been copied: links its programs, and lets everything enter itself into the settings there.
get_filename_component(prefix "$ENV{DESTDIR}${CMAKE_INSTALL_PREFIX}" ABSOLUTE)
unset(ENV{BRIXA_SETTINGS})

file(MAKE_DIRECTORY "${prefix}/${bin}")
foreach(program ${programs})
  file(RELATIVE_PATH way "${prefix}/${bin}" "${prefix}/${folder}/${program}")
  file(CREATE_LINK "${way}" "${prefix}/${bin}/${program}" SYMBOLIC)
endforeach()

foreach(module ${modules})
  execute_process(COMMAND "${register_module}" "${prefix}/${folder}/${module}.so" COMMAND_ERROR_IS_FATAL ANY)
endforeach()
foreach(program ${registering_programs})
  execute_process(COMMAND "${prefix}/${folder}/${program}" -RegServer COMMAND_ERROR_IS_FATAL ANY)
endforeach()

# Some enter their own path, as a value or as a name. What is installed below DESTDIR will lie at the path without it.
set(here "${prefix}")
set(there "${CMAKE_INSTALL_PREFIX}")
file(READ "${prefix}/${folder}/settings/machine.txt" text)
string(REPLACE "${here}" "${there}" text "${text}")
foreach(path here there)
  string(REPLACE "_" "#_" ${path} "${${path}}")
  string(REPLACE " " "_" ${path} "${${path}}")
  string(REPLACE "/" "\\/" ${path} "${${path}}")
endforeach()
string(REPLACE "${here}" "${there}" text "${text}")
file(WRITE "${prefix}/${folder}/settings/machine.txt" "${text}")

# The desktop looks up in lists of its own what a file is and what opens it. Below DESTDIR the package's scripts make them.
if("$ENV{DESTDIR}" STREQUAL "")
  foreach(command "update-mime-database;${prefix}/${data}/mime" "update-desktop-database;${prefix}/${data}/applications")
    execute_process(COMMAND ${command} RESULT_VARIABLE result)
    if(NOT result EQUAL 0)
      message(WARNING "File managers will not open infobases until this succeeds: ${command}")
    endif()
  endforeach()
endif()
