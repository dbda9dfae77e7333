# What `cmake --install` lays into the installation tree:
#   bin/                          programs
#   lib/                          libraries
#   lib/cmake/MotionController/   what find_package(MotionController) reads
#   include/LIBRARY/              public headers
#   etc/conf/                     settings

# The programs look for their settings here, wherever they lie. DESTDIR fills the tree of another machine.
set(CMAKE_INSTALL_PREFIX /opt/QUILLON)

# The build folder has its bin/ and lib/ too, so what is installed is the very file that was tested. The second path is
# for a program that was given capabilities, for which the loader ignores the first.
function(find_libraries_in_tree target)
  set_target_properties(${target} PROPERTIES
    BUILD_WITH_INSTALL_RPATH ON
    INSTALL_RPATH "$ORIGIN/../lib;${CMAKE_INSTALL_PREFIX}/lib")
endfunction()

function(install_program name)
  find_libraries_in_tree(${name})
  install(TARGETS ${name} DESTINATION bin)
endfunction()

# The library of this folder with the headers at the folder's top, which its users see from now on, here and outside.
function(install_library name)
  find_libraries_in_tree(${name})
  target_include_directories(${name} INTERFACE
    $<BUILD_INTERFACE:${CMAKE_CURRENT_SOURCE_DIR}> $<INSTALL_INTERFACE:include/${name}>)

  # A library that was built with a sanitizer loads only into a program that is linked with it.
  get_directory_property(sanitizers LINK_OPTIONS)
  list(FILTER sanitizers INCLUDE REGEX "^-fsanitize")
  target_link_options(${name} INTERFACE ${sanitizers})

  file(GLOB headers CONFIGURE_DEPENDS *.h)
  install(FILES ${headers} DESTINATION include/${name})
  install(TARGETS ${name} EXPORT libraries DESTINATION lib)
endfunction()

# install_once(ftpUsers.xml lib PERMISSIONS OWNER_READ OWNER_WRITE)
# A file that the machine's owner may change or replace: an update leaves the one that is there. So it gets its name only
# when it is complete and has its permissions, also on a full disk.
function(install_once file folder)
  cmake_path(GET file FILENAME name)
  list(JOIN ARGN " " options)
  install(CODE "
    set(installed \"\${CMAKE_INSTALL_PREFIX}/${folder}/${name}\")
    cmake_path(ABSOLUTE_PATH installed)
    if(NOT EXISTS \"\$ENV{DESTDIR}\${installed}\")
      file(INSTALL \"${CMAKE_CURRENT_SOURCE_DIR}/${file}\" DESTINATION \"\${CMAKE_INSTALL_PREFIX}/${folder}\"
           RENAME \"${name}.new\" MESSAGE_NEVER ${options})
      file(RENAME \"\$ENV{DESTDIR}\${installed}.new\" \"\$ENV{DESTDIR}\${installed}\")
      list(POP_BACK CMAKE_INSTALL_MANIFEST_FILES)
      list(APPEND CMAKE_INSTALL_MANIFEST_FILES \"\${installed}\")
      message(STATUS \"Installing: \$ENV{DESTDIR}\${installed}\")
    endif()")
endfunction()

install(EXPORT libraries NAMESPACE MotionController:: DESTINATION lib/cmake/MotionController)
install(FILES ${CMAKE_CURRENT_LIST_DIR}/MotionControllerConfig.cmake DESTINATION lib/cmake/MotionController)
