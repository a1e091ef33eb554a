# Class metadata: the .def files become the declarations and tables of the classes (tools/classgen.cpp).
set(MOX_CLASSGEN "" CACHE FILEPATH "To build for another machine: the classgen of a build for this one")
if(MOX_CLASSGEN)
  add_executable(classgen IMPORTED)
  set_target_properties(classgen PROPERTIES IMPORTED_LOCATION ${MOX_CLASSGEN})
elseif(CMAKE_CROSSCOMPILING AND NOT CMAKE_CROSSCOMPILING_EMULATOR)
  message(FATAL_ERROR "MOX_CLASSGEN has to name the classgen of a build for this machine.")
else()
  add_executable(classgen tools/classgen.cpp)
endif()

set(definitions)
foreach(layer core rest_examples providers)
  file(GLOB_RECURSE found RELATIVE ${PROJECT_SOURCE_DIR} CONFIGURE_DEPENDS ${layer}/*.def)
  list(APPEND definitions ${found})
endforeach()

list(TRANSFORM definitions REPLACE "/[^/]*$" "" OUTPUT_VARIABLE folders)
list(REMOVE_DUPLICATES folders)
set(CLASS_SOURCES ${GENERATED}/tables.cpp)
set(headers ${GENERATED}/mox/classes.h)
foreach(folder ${folders})
  string(REGEX REPLACE "^providers/" "" name ${folder})
  string(REGEX REPLACE "^core/classes" "core" name ${name})
  string(REPLACE "/" "_" name ${name})
  list(APPEND CLASS_SOURCES ${GENERATED}/${folder}/classes.cpp)
  list(APPEND headers ${GENERATED}/${folder}/classes.h ${GENERATED}/mox/classes/${name}.h)
endforeach()

add_custom_command(
  OUTPUT ${headers} ${CLASS_SOURCES}
  COMMAND classgen ${GENERATED} ${definitions}
  DEPENDS classgen ${definitions}
  WORKING_DIRECTORY ${PROJECT_SOURCE_DIR}
  COMMENT "Generating the class metadata")
add_custom_target(mox_metadata DEPENDS ${headers})
