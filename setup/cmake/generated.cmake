# What the build writes for the game.

# A function for each term: src/game/util/script_localization.h includes them.
program(terms ALONE tools/terms/main.cpp src/engine/text/csv_rows.cpp)
set(all_terms ${CMAKE_BINARY_DIR}/made/game/util/all_terms.h)
file(MAKE_DIRECTORY ${CMAKE_BINARY_DIR}/made/game/util)
add_custom_command(OUTPUT ${all_terms} DEPENDS terms content/game/Localization/terms.csv VERBATIM
                   COMMAND terms content/game/Localization/terms.csv ${all_terms}
                   WORKING_DIRECTORY ${CMAKE_SOURCE_DIR})
target_sources(game PRIVATE ${all_terms})
target_include_directories(game PUBLIC ${CMAKE_BINARY_DIR}/made)

# What the game tells about itself. A release build is given its branch and commit.
set(PUFFLEWICK_ENVIRONMENT Store CACHE STRING "The kind of build: QA, Store, Staging, Editor or Development")
set(PUFFLEWICK_BRANCH unknown CACHE STRING "The git branch that the game reports")
set(PUFFLEWICK_COMMIT unknown CACHE STRING "The git commit that the game reports")
set_property(SOURCE src/game/core/build_info.cpp PROPERTY COMPILE_DEFINITIONS
             BUILD_ENVIRONMENT=${PUFFLEWICK_ENVIRONMENT} BUILD_BRANCH="${PUFFLEWICK_BRANCH}"
             BUILD_COMMIT="${PUFFLEWICK_COMMIT}")
