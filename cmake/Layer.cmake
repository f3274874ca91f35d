# ombrevax_sources(variable dir...): the source files in these folders and their sub-folders.
function(ombrevax_sources variable)
    set(patterns ${ARGN})
    list(TRANSFORM patterns APPEND "/*.cpp")
    file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${patterns})
    set(${variable} ${sources} PARENT_SCOPE)
endfunction()

# ombrevax_use_qt(target dir...): runs moc over the folders' headers and builds their resource files in.
function(ombrevax_use_qt target)
    foreach(folder ${ARGN})
        file(GLOB_RECURSE files CONFIGURE_DEPENDS ${folder}/*.h ${folder}/*.qrc)
        target_sources(${target} PRIVATE ${files})
    endforeach()
    set_target_properties(${target} PROPERTIES AUTOMOC ON AUTORCC ON)
    # The step that runs moc watches only the files that it has seen: make it look again when their list changes.
    get_target_property(sources ${target} SOURCES)
    string(MD5 digest "${sources}")
    if(NOT digest STREQUAL "${OMBREVAX_MOC_${target}}")
        file(REMOVE ${CMAKE_CURRENT_BINARY_DIR}/${target}_autogen/timestamp)
        set(OMBREVAX_MOC_${target} ${digest} CACHE INTERNAL "")
    endif()
endfunction()

# ombrevax_layer(name [QT] [INNER] FOLDERS dir... [LINKS library...] [PRIVATE_LINKS library...]
#                [PRIVATE_HEADERS name...])
#
# One shared library of the house: every source file in its folders, and the libraries below it. An INNER one serves
# only plug-ins or programs of ours and is linked into them, since each library that is loaded costs time at the start.
# Headers that include those of private libraries are PRIVATE_HEADERS, which are not installed.
function(ombrevax_layer name)
    cmake_parse_arguments(LAYER "QT;INNER" "" "FOLDERS;LINKS;PRIVATE_LINKS;PRIVATE_HEADERS" ${ARGN})
    ombrevax_sources(sources ${LAYER_FOLDERS})
    if(LAYER_INNER)
        add_library(${name} STATIC ${sources})
    else()
        add_library(${name} SHARED ${sources})
        set_target_properties(${name} PROPERTIES INSTALL_RPATH "$ORIGIN" SOVERSION ${Ombrevax_VERSION})
        # As the installed package calls it. Who links it so, as a project around this one, gets the modules built, too.
        add_library(${name}-with-modules INTERFACE)
        target_link_libraries(${name}-with-modules INTERFACE ${name})
        add_dependencies(${name}-with-modules modules)
        add_library(Ombrevax::${name} ALIAS ${name}-with-modules)
        set(package Ombrevax)
        if(LAYER_QT)
            set(package OmbrevaxWindows)
        endif()
        install(TARGETS ${name} EXPORT ${package} LIBRARY DESTINATION ${CMAKE_INSTALL_LIBDIR})
        cmake_path(RELATIVE_PATH CMAKE_CURRENT_SOURCE_DIR BASE_DIRECTORY ${Ombrevax_SOURCE_DIR} OUTPUT_VARIABLE here)
        list(TRANSFORM LAYER_PRIVATE_HEADERS REPLACE "(.+)" "PATTERN;\\1;EXCLUDE" OUTPUT_VARIABLE left_out)
        foreach(folder ${LAYER_FOLDERS})
            install(DIRECTORY ${folder}/ DESTINATION include/ombrevax/${here}/${folder}
                FILES_MATCHING PATTERN "*.h" ${left_out})
        endforeach()
    endif()
    if(LAYER_QT)
        ombrevax_use_qt(${name} ${LAYER_FOLDERS})
    endif()
    target_compile_features(${name} PUBLIC cxx_std_20)
    target_include_directories(${name}
        PUBLIC $<BUILD_INTERFACE:${Ombrevax_SOURCE_DIR}> $<INSTALL_INTERFACE:include/ombrevax>)
    target_link_libraries(${name} PUBLIC ${LAYER_LINKS} PRIVATE ${LAYER_PRIVATE_LINKS})
endfunction()

# ombrevax_module(name DESTINATION dir FOLDERS dir... LINKS library...)
#
# A library that is loaded at run time from a folder two levels below the libraries'.
function(ombrevax_module name)
    cmake_parse_arguments(MODULE "" "DESTINATION" "FOLDERS;LINKS" ${ARGN})
    ombrevax_sources(sources ${MODULE_FOLDERS})
    add_library(${name} MODULE ${sources})
    target_link_libraries(${name} PRIVATE ${MODULE_LINKS})
    set_target_properties(${name} PROPERTIES
        PREFIX ""
        INSTALL_RPATH "$ORIGIN/../.."
        LIBRARY_OUTPUT_DIRECTORY ${CMAKE_LIBRARY_OUTPUT_DIRECTORY}/${MODULE_DESTINATION})
    install(TARGETS ${name} LIBRARY DESTINATION ${CMAKE_INSTALL_LIBDIR}/${MODULE_DESTINATION})
    add_dependencies(modules ${name})
endfunction()

add_custom_target(modules) # all that is loaded or started at run time, for programs to depend on
