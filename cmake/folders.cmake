# One library for each folder of src/, one test program for each folder of tests/.
#
# A source file includes our headers by their path below src/ ("foundation/texts/format.h"). A library finds only
# the headers of the folders that it names with USES, so an arrow drawn the wrong way does not compile: each folder
# is seen through a directory of its own that holds a link to this folder alone.

function(orvelle_target_name folder result)
    string(REPLACE "/" "_" name ${folder})
    set(${result} orvelle_${name} PARENT_SCOPE)
endfunction()

# orvelle_library(FOLDER [ALSO FOLDER...] [WITHOUT FOLDER...] [USES FOLDER...] [PRIVATELY TARGET...])
#   ALSO       further folders that belong to the same library
#   WITHOUT    folders inside it that are libraries of their own, such as dialogs above a room that needs no window
#   USES       our folders that this one leans on; those that lean on it see them too
#   PRIVATELY  libraries of others; nobody else gets to see their headers
function(orvelle_library folder)
    cmake_parse_arguments(PARSE_ARGV 1 arg "" "" "ALSO;WITHOUT;USES;PRIVATELY")
    orvelle_target_name(${folder} target)

    set(sources)
    foreach(part ${folder} ${arg_ALSO})
        file(GLOB_RECURSE found CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/src/${part}/*.cpp ${CMAKE_SOURCE_DIR}/src/${part}/*.h)
        list(APPEND sources ${found})
        set(view ${CMAKE_BINARY_DIR}/headers/${target})
        cmake_path(GET part PARENT_PATH parent)
        file(MAKE_DIRECTORY ${view}/${parent})
        file(CREATE_LINK ${CMAKE_SOURCE_DIR}/src/${part} ${view}/${part} SYMBOLIC)
    endforeach()

    foreach(part ${arg_WITHOUT})
        list(FILTER sources EXCLUDE REGEX "^${CMAKE_SOURCE_DIR}/src/${part}/")
    endforeach()

    add_library(${target} STATIC ${sources})
    set_target_properties(${target} PROPERTIES LINKER_LANGUAGE CXX)
    target_include_directories(${target} PUBLIC ${view})
    target_compile_options(${target} PRIVATE -Wall -Wextra -Werror -Wno-multichar)
    target_link_libraries(${target} PRIVATE ${arg_PRIVATELY})
    foreach(used ${arg_USES})
        orvelle_target_name(${used} used_target)
        target_link_libraries(${target} PUBLIC ${used_target})
    endforeach()
endfunction()

# orvelle_tests(FOLDER [WITHOUT FOLDER...] [THREADS] [SLOW] [WITH TARGET...])
#   WITHOUT    folders inside it that have a test program of their own
#   THREADS    has suites whose names end in "Threads"; these also run under ThreadSanitizer
#   SLOW       has suites whose names end in "Slow" and take more than a few seconds; "ctest -LE slow" leaves them out
function(orvelle_tests folder)
    cmake_parse_arguments(PARSE_ARGV 1 arg "THREADS;SLOW" "" "WITH;WITHOUT")
    orvelle_target_name(${folder} target)
    file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/tests/${folder}/*.cpp)
    foreach(part ${arg_WITHOUT})
        list(FILTER sources EXCLUDE REGEX "^${CMAKE_SOURCE_DIR}/tests/${part}/")
    endforeach()
    add_executable(${target}_tests ${sources})
    target_compile_options(${target}_tests PRIVATE -Wall -Wextra -Werror -Wno-multichar -Wno-dangling-else)
    target_compile_definitions(${target}_tests PRIVATE TEST_DATA="${CMAKE_SOURCE_DIR}/tests/${folder}")
    target_link_libraries(${target}_tests PRIVATE $<TARGET_NAME_IF_EXISTS:${target}> test_support ${arg_WITH})
    gtest_discover_tests(${target}_tests TEST_PREFIX "${folder}: " TEST_FILTER "-*Slow.*" DISCOVERY_TIMEOUT 120
        PROPERTIES TIMEOUT 300)
    if(arg_SLOW)
        gtest_discover_tests(${target}_tests TEST_PREFIX "${folder}: " TEST_FILTER "*Slow.*" DISCOVERY_TIMEOUT 120
            PROPERTIES TIMEOUT 600 LABELS slow)
    endif()
    if(arg_THREADS)
        add_dependencies(thread_tests ${target}_tests)
    endif()
endfunction()
