# Runs when the product has been copied: links its programs, and lets everything enter itself into the settings there.
get_filename_component(prefix "$ENV{DESTDIR}${CMAKE_INSTALL_PREFIX}" ABSOLUTE)
unset(ENV{BRIXA_SETTINGS})

# Whoever built it may have kept new files to himself; every user must read these.
execute_process(COMMAND chmod -R a+rX "${prefix}/${folder}" COMMAND_ERROR_IS_FATAL ANY)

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

# Some enter their own path, as a value or as a name. Modules are found beside the programs, also when all is moved.
# What else is installed below DESTDIR will lie at the path without it.
set(here "${prefix}")
set(there "${CMAKE_INSTALL_PREFIX}")
file(READ "${prefix}/${folder}/settings/machine.txt" text)
foreach(module ${modules})
  string(REPLACE "= ${prefix}/${folder}/${module}.so" "= ${module}.so" text "${text}")
endforeach()
string(REPLACE "${here}" "${there}" text "${text}")
foreach(path here there)
  string(REPLACE "#" "##" ${path} "${${path}}")
  string(REPLACE "_" "#_" ${path} "${${path}}")
  string(REPLACE " " "_" ${path} "${${path}}")
  string(REPLACE "/" "\\/" ${path} "${${path}}")
endforeach()
string(REPLACE "${here}" "${there}" text "${text}")
file(WRITE "${prefix}/${folder}/settings/machine.txt" "${text}")

# What removes all this lies in the private folder too. That goes whole but for users' words, and so do the headers.
set(files)
foreach(file IN LISTS CMAKE_INSTALL_MANIFEST_FILES)
  file(RELATIVE_PATH file "${CMAKE_INSTALL_PREFIX}" "${file}")
  if(NOT file MATCHES "/brixa/")
    string(APPEND files " ${file}")
  endif()
endforeach()
foreach(program ${programs})
  string(APPEND files " ${bin}/${program}")
endforeach()
configure_file("${CMAKE_CURRENT_LIST_DIR}/uninstall.in" "${prefix}/${folder}/uninstall" @ONLY)

# The desktop looks up in lists of its own what a file is and what opens it. Below DESTDIR the package's scripts make them.
if("$ENV{DESTDIR}" STREQUAL "")
  foreach(command "update-mime-database;${prefix}/${data}/mime" "update-desktop-database;${prefix}/${data}/applications")
    execute_process(COMMAND ${command} RESULT_VARIABLE result)
    if(NOT result EQUAL 0)
      message(WARNING "This command failed: ${command}\nUntil it succeeds, file managers cannot open infobases.")
    endif()
  endforeach()
endif()
