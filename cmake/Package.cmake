# Lets other projects find the installed libraries: find_package(Ombrevax) with CMake, pkg-config ombrevax without.
include(CMakePackageConfigHelpers)
set(destination ${CMAKE_INSTALL_LIBDIR}/cmake/Ombrevax)
write_basic_package_version_file(${CMAKE_CURRENT_BINARY_DIR}/OmbrevaxConfigVersion.cmake COMPATIBILITY SameMajorVersion)
install(FILES cmake/OmbrevaxConfig.cmake ${CMAKE_CURRENT_BINARY_DIR}/OmbrevaxConfigVersion.cmake
    DESTINATION ${destination})
install(EXPORT Ombrevax NAMESPACE Ombrevax:: DESTINATION ${destination} FILE OmbrevaxTargets.cmake)
if(OMBREVAX_WINDOWS)
    install(EXPORT OmbrevaxWindows NAMESPACE Ombrevax:: DESTINATION ${destination})
endif()

file(RELATIVE_PATH up /${CMAKE_INSTALL_LIBDIR}/pkgconfig /) # from the file to the folder of the installation
configure_file(cmake/ombrevax.pc.in ombrevax.pc @ONLY)
install(FILES ${CMAKE_CURRENT_BINARY_DIR}/ombrevax.pc DESTINATION ${CMAKE_INSTALL_LIBDIR}/pkgconfig)
