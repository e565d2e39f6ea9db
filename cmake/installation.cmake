# An installation is the product in one private folder, with links to its programs.
include(GNUInstallDirs)
set(PRIVATE_FOLDER lib/brixa)

# Made when all of the product is built. What is newer was built alone since, and may not fit the rest.
set(COMPLETE_MARK ${PROJECT_BINARY_DIR}/product.complete)

# What every installation begins with.
string(CONFIGURE [[
  set(files "$<TARGET_GENEX_EVAL:product,$<TARGET_PROPERTY:product,BUILT_FILES>>")
  foreach(file IN LISTS files)
    if("${file}" IS_NEWER_THAN "@COMPLETE_MARK@")
      message(FATAL_ERROR "The suite is only partly built. Build the rest first:\n  tools/build plain product")
    endif()
  endforeach()

  # Whoever installs may keep new files to himself; every user must read these.
  execute_process(COMMAND sh -c umask OUTPUT_VARIABLE umask)
  if(umask MATCHES "[^02]\n")
    execute_process(COMMAND sh -c "umask 022 && exec \"$@\"" sh "${CMAKE_COMMAND}"
                            "-DCMAKE_INSTALL_PREFIX=${CMAKE_INSTALL_PREFIX}" -P "${CMAKE_CURRENT_LIST_FILE}"
                    COMMAND_ERROR_IS_FATAL ANY)
    return()
  endif()

  # The list of an earlier installation may belong to root.
  file(REMOVE "@PROJECT_BINARY_DIR@/install_manifest.txt")
]] BEGIN_INSTALLATION @ONLY)
install(CODE "${BEGIN_INSTALLATION}")

# product_files(file...): files that lie beside the modules as they are.
function(product_files)
  foreach(file ${ARGN})
    get_filename_component(name ${file} NAME)
    configure_file(${file} ${PRODUCT_FOLDER}/${name} COPYONLY)
  endforeach()
endfunction()

# desktop_files(folder file...): entries of the desktop's menu ("applications"), file types ("mime/packages") and icons.
function(desktop_files folder)
  install(FILES ${ARGN} DESTINATION ${CMAKE_INSTALL_DATADIR}/${folder})
endfunction()

# client_headers(file...): what a program of the user's own includes, by its path from the top.
function(client_headers)
  foreach(header ${ARGN})
    get_filename_component(folder ${header} DIRECTORY)
    install(FILES ${PROJECT_SOURCE_DIR}/${header} DESTINATION ${CMAKE_INSTALL_INCLUDEDIR}/brixa/${folder})
  endforeach()
endfunction()

# Called when all components have named their parts. The target `uninstall` removes what lies below CMAKE_INSTALL_PREFIX.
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

  # ZREDIT.LEX has the words that users have added. What somebody tried in the build folder must not replace them.
  install(DIRECTORY ${PRODUCT_FOLDER}/ DESTINATION ${PRIVATE_FOLDER} USE_SOURCE_PERMISSIONS
          PATTERN settings EXCLUDE PATTERN ZREDIT.LEX* EXCLUDE)
  install(CODE "set(folder ${PRIVATE_FOLDER})
                set(bin ${CMAKE_INSTALL_BINDIR})
                set(include ${CMAKE_INSTALL_INCLUDEDIR})
                set(data ${CMAKE_INSTALL_DATADIR})
                set(modules ${modules})
                set(programs ${programs})
                set(registering_programs ${commands})
                set(register_module \"$<TARGET_FILE:register_module>\")
                include(\"${PROJECT_SOURCE_DIR}/cmake/finish_installation.cmake\")")

  add_custom_target(uninstall
                    COMMAND sh -c "\"$DESTDIR$0\"" ${CMAKE_INSTALL_PREFIX}/${PRIVATE_FOLDER}/uninstall VERBATIM)
endfunction()
