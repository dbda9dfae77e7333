# How an outside project finds the installed libraries, with -DCMAKE_PREFIX_PATH=/opt/QUILLON:
#   find_package(MotionController REQUIRED)
#   target_link_libraries(mine PRIVATE MotionController::z7eDncClient)
include(CMakeFindDependencyMacro)
find_dependency(Qt5 5.15 COMPONENTS Core Network Xml)
include(${CMAKE_CURRENT_LIST_DIR}/libraries.cmake)
