# The application icon in the sizes of an icon theme.
find_program(RSVG_CONVERT rsvg-convert REQUIRED)
set(drawing ${CMAKE_SOURCE_DIR}/resources/pictures/orvelle.svg)
install(FILES ${drawing} DESTINATION share/icons/hicolor/scalable/apps)
foreach(size 16 22 24 32 48 64 128 256 512)
    set(folder ${CMAKE_BINARY_DIR}/icons/${size}x${size})
    file(MAKE_DIRECTORY ${folder})
    add_custom_command(OUTPUT ${folder}/orvelle.png DEPENDS ${drawing}
        COMMAND ${RSVG_CONVERT} --width ${size} --height ${size} --output ${folder}/orvelle.png ${drawing})
    list(APPEND icons ${folder}/orvelle.png)
    install(FILES ${folder}/orvelle.png DESTINATION share/icons/hicolor/${size}x${size}/apps)
endforeach()
add_custom_target(icons ALL DEPENDS ${icons})
add_dependencies(orvelle icons)
