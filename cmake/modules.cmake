# The three kinds of folder that this project has. Each looks the same inside, so its CMakeLists.txt only says
# what it is called and what it stands on; new files are found by themselves, and libraries and programs installed.
include(${CMAKE_CURRENT_LIST_DIR}/install.cmake)

# controller_library(z7eXml LINKS z7eCore Qt5::Xml)
#   *.h             what users of the library include
#   internal/src/   its sources and private headers
#   tests/          its tests, one program TARGET_tests
function(controller_library name)
  cmake_parse_arguments(PARSE_ARGV 1 ARG "" "" "LINKS")
  file(GLOB sources CONFIGURE_DEPENDS *.h internal/src/*.h internal/src/*.cpp)
  add_library(${name} SHARED ${sources})
  set_target_properties(${name} PROPERTIES AUTOMOC ON)
  target_include_directories(${name} PRIVATE ${CMAKE_CURRENT_SOURCE_DIR} internal/src)
  target_link_libraries(${name} PUBLIC ${ARG_LINKS})
  install_library(${name})
  controller_tests(${name}_tests LINKS ${name})
endfunction()

# controller_program(memwatch LINKS z7eConsole z7tOdict)
#   *.h *.cpp       its sources
#   tests/          its tests, one program TARGET_tests; they link what the program links and see its headers
# With NOT_INSTALLED it stays in the build folder.
function(controller_program name)
  cmake_parse_arguments(PARSE_ARGV 1 ARG "NOT_INSTALLED" "" "LINKS")
  file(GLOB sources CONFIGURE_DEPENDS *.h *.cpp)
  add_executable(${name} ${sources})
  set_target_properties(${name} PROPERTIES AUTOMOC ON)
  target_link_libraries(${name} PRIVATE ${ARG_LINKS})
  if(NOT ARG_NOT_INSTALLED)
    install_program(${name})
  endif()
  controller_tests(${name}_tests LINKS ${ARG_LINKS})
  if(TARGET ${name}_tests)
    add_dependencies(${name}_tests ${name})
  endif()
endfunction()

# The GoogleTest program of a folder's tests/. Every case runs alone on an empty machine of its own (tools/sandbox),
# so tests use the real directories, shared memory and ports, and never meet each other. FOLDER names a sub-folder
# that has no CMakeLists.txt of its own.
function(controller_tests name)
  cmake_parse_arguments(PARSE_ARGV 1 ARG "" "FOLDER" "LINKS")
  set(folder ${CMAKE_CURRENT_SOURCE_DIR})
  if(ARG_FOLDER)
    string(APPEND folder /${ARG_FOLDER})
  endif()
  file(GLOB sources CONFIGURE_DEPENDS ${folder}/tests/*.h ${folder}/tests/*.cpp)
  if(NOT sources)
    return()
  endif()
  add_executable(${name} ${sources})
  set_target_properties(${name} PROPERTIES
    AUTOMOC ON
    CROSSCOMPILING_EMULATOR ${PROJECT_SOURCE_DIR}/tools/sandbox
    RUNTIME_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/tests)
  target_include_directories(${name} PRIVATE ${folder} ${folder}/tests ${PROJECT_SOURCE_DIR}/tests/support)
  target_compile_definitions(${name} PRIVATE
    PROGRAM_DIR="${CMAKE_RUNTIME_OUTPUT_DIRECTORY}"
    TEST_DATA_DIR="${folder}/tests/data")
  target_link_libraries(${name} PRIVATE ${ARG_LINKS} GTest::gmock GTest::gtest_main)
  gtest_discover_tests(${name} DISCOVERY_MODE PRE_TEST DISCOVERY_TIMEOUT 120 PROPERTIES TIMEOUT 300 LABELS ${name})
endfunction()
include(GoogleTest)
