# The build with ThreadSanitizer, for the PC libraries and the servers: ./test threads.

add_compile_options(-fsanitize=thread -Wno-tsan) # which would warn that it doesn't understand fences
add_link_options(-fsanitize=thread)

# All that follows calls Qt's locks and queues through this library. Its source is the list of them.
set(ordering ${PROJECT_SOURCE_DIR}/tests/support/QtOrdering.cpp)
add_library(qt_ordering SHARED ${ordering})
target_link_libraries(qt_ordering PRIVATE Qt5::Core)
link_libraries($<BUILD_INTERFACE:qt_ordering>)

set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${ordering})
file(STRINGS ${ordering} wrapped REGEX "^Z7_WRAP")
list(TRANSFORM wrapped REPLACE "^Z7_WRAP.([A-Za-z0-9_]+),.*" "-Wl,--wrap=\\1")
add_link_options(${wrapped})

# The controller is only the other side of these tests. Its tasks share their records without locks, by their priorities
# on one processor, and it must keep its beat: so it is neither watched nor slowed down.
function(leave_controller_unwatched)
  get_directory_property(targets DIRECTORY controller BUILDSYSTEM_TARGETS)
  foreach(target IN LISTS targets)
    target_compile_options(${target} PRIVATE -fno-sanitize=thread)
  endforeach()
  file(CONFIGURE OUTPUT unwatched.c CONTENT
       "__attribute__((visibility(\"default\"))) const char* __tsan_default_options(void) { return \"report_bugs=0\"; }\n")
  target_sources(motionctl PRIVATE ${CMAKE_BINARY_DIR}/unwatched.c)
endfunction()
cmake_language(DEFER CALL leave_controller_unwatched)
