# Runs after the files have been installed. Creates links to the programs, and registers modules and programs
# in the installation's settings.
get_filename_component(prefix "$ENV{DESTDIR}${CMAKE_INSTALL_PREFIX}" ABSOLUTE)
unset(ENV{BRIXA_SETTINGS})

# The umask of the user who built the files may have made them private, but all users must be able to read
# them.
execute_process(COMMAND chmod -R a+rX "${prefix}/${folder}" COMMAND_ERROR_IS_FATAL ANY)

# Remove the debug information, which takes up two thirds of the space. Changing the file of a program that is
# running would crash the program, so each file is replaced with a smaller copy. The copy keeps the
# modification time of the original, because the next installation replaces only files whose time differs.
foreach(name ${modules} ${programs})
  set(file "${prefix}/${folder}/${name}")
  if(NOT EXISTS "${file}")
    string(APPEND file .so)
  endif()
  execute_process(COMMAND "${strip}" --strip-debug --preserve-dates -o "${file}.new" "${file}"
                  COMMAND_ERROR_IS_FATAL ANY)
  file(RENAME "${file}.new" "${file}")
endforeach()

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

# Modules and programs have just registered themselves in the settings file, some of them with their full
# path. Correct these paths. A module's own path is reduced to its file name, so that programs still find the
# module if the installation is moved. In all other paths, DESTDIR is removed, because the files will later be
# used without it. A path can be part of a value or, in escaped form, part of a name.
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

# Create the script that removes the installation. The script completely removes the folder with the headers
# and the private folder, which also contains the script itself. It only keeps the words that users have
# added. All other installed files are removed one by one, so list them here.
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

# Update the desktop's lists of file types and programs. If DESTDIR is set, a package is being built, and its
# installation scripts must do this instead.
if("$ENV{DESTDIR}" STREQUAL "")
  foreach(command "update-mime-database;${prefix}/${data}/mime" "update-desktop-database;${prefix}/${data}/applications")
    execute_process(COMMAND ${command} RESULT_VARIABLE result)
    if(NOT result EQUAL 0)
      message(WARNING "This command failed: ${command}\nUntil it succeeds, file managers cannot open infobases.")
    endif()
  endforeach()
endif()
