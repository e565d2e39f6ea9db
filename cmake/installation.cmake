# The product is installed in a single private folder, with links to its programs.
include(GNUInstallDirs)
set(PRIVATE_FOLDER lib/brixa)

# This file is created whenever the complete product has been built. If a program or library is newer than
# this file, it was built separately afterward, and may not be compatible with the rest.
set(COMPLETE_MARK ${PROJECT_BINARY_DIR}/product.complete)

# This code runs at the beginning of each installation. It makes sure that the complete product has been built
# and that all users will be able to read the installed files.
string(CONFIGURE [[
  set(files "$<TARGET_GENEX_EVAL:product,$<TARGET_PROPERTY:product,BUILT_FILES>>")
  foreach(file IN LISTS files)
    if("${file}" IS_NEWER_THAN "@COMPLETE_MARK@")
      message(FATAL_ERROR "The suite is only partly built. Build the rest first:\n  tools/build plain product")
    endif()
  endforeach()

  # The umask of the user who installs the product may make new files private, but all users must be able to
  # read them.
  execute_process(COMMAND sh -c umask OUTPUT_VARIABLE umask)
  if(umask MATCHES "[^02]\n")
    execute_process(COMMAND sh -c "umask 022 && exec \"$@\"" sh "${CMAKE_COMMAND}"
                            "-DCMAKE_INSTALL_PREFIX=${CMAKE_INSTALL_PREFIX}" -P "${CMAKE_CURRENT_LIST_FILE}"
                    COMMAND_ERROR_IS_FATAL ANY)
    return()
  endif()

  # The file list of an earlier installation may belong to root, so remove it.
  file(REMOVE "@PROJECT_BINARY_DIR@/install_manifest.txt")
]] BEGIN_INSTALLATION @ONLY)
install(CODE "${BEGIN_INSTALLATION}")

# product_files(file...): copies files unchanged to the folder with the modules.
function(product_files)
  foreach(file ${ARGN})
    get_filename_component(name ${file} NAME)
    configure_file(${file} ${PRODUCT_FOLDER}/${name} COPYONLY)
  endforeach()
endfunction()

# desktop_files(folder file...): installs menu entries ("applications"), file types ("mime/packages") or icons
# for the desktop.
function(desktop_files folder)
  install(FILES ${ARGN} DESTINATION ${CMAKE_INSTALL_DATADIR}/${folder})
endfunction()

# client_headers(file...): installs headers that users need to write their own programs, and other files that
# these headers mention. Paths are relative to the root of the source tree.
function(client_headers)
  foreach(header ${ARGN})
    get_filename_component(folder ${header} DIRECTORY)
    install(FILES ${PROJECT_SOURCE_DIR}/${header} DESTINATION ${CMAKE_INSTALL_INCLUDEDIR}/brixa/${folder})
  endforeach()
endfunction()

# Defines what is installed, and the target `uninstall`, which removes the installation in
# CMAKE_INSTALL_PREFIX. Must be called after all components have added their files.
function(install_product)
  get_target_property(parts product MANUALLY_ADDED_DEPENDENCIES)
  add_custom_command(OUTPUT ${COMPLETE_MARK} COMMAND ${CMAKE_COMMAND} -E touch ${COMPLETE_MARK}
                     DEPENDS ${parts} VERBATIM)
  add_custom_target(complete_product ALL DEPENDS ${COMPLETE_MARK})
  add_dependencies(product complete_product)

  get_property(modules GLOBAL PROPERTY PRODUCT_TARGETS)
  set(programs)
  foreach(target ${modules})
    get_target_property(type ${target} TYPE)
    if(type STREQUAL EXECUTABLE)
      list(APPEND programs ${target})
    endif()
  endforeach()
  list(REMOVE_ITEM modules ${programs})
  get_property(commands GLOBAL PROPERTY PRODUCT_REGISTERING_PROGRAMS)

  # ZREDIT.LEX contains words that users have added. The version in the build folder, which is for testing,
  # must not replace it.
  install(DIRECTORY ${PRODUCT_FOLDER}/ DESTINATION ${PRIVATE_FOLDER} USE_SOURCE_PERMISSIONS
          PATTERN settings EXCLUDE PATTERN ZREDIT.LEX* EXCLUDE)
  install(CODE "set(folder ${PRIVATE_FOLDER})
                set(bin ${CMAKE_INSTALL_BINDIR})
                set(include ${CMAKE_INSTALL_INCLUDEDIR})
                set(data ${CMAKE_INSTALL_DATADIR})
                set(modules ${modules})
                set(programs ${programs})
                set(registering_programs ${commands})
                set(strip \"${CMAKE_STRIP}\")
                set(register_module \"$<TARGET_FILE:register_module>\")
                include(\"${PROJECT_SOURCE_DIR}/cmake/finish_installation.cmake\")")

  add_custom_target(uninstall
                    COMMAND sh -c "\"$DESTDIR$0\"" ${CMAKE_INSTALL_PREFIX}/${PRIVATE_FOLDER}/uninstall VERBATIM)
endfunction()
