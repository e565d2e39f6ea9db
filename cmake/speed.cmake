# Settings that make the build faster: a compiler cache, a fast linker, and precompiled headers

# Paths are stored relative to the source folder, so that a user's clones share the cached files. If a header
# changes while it is being compiled, the result isn't cached. Otherwise, all clones would use the old result
# for the new header.
find_program(CCACHE ccache)
if(CCACHE)
  set(CMAKE_CXX_COMPILER_LAUNCHER
      env CCACHE_NAMESPACE=infobase CCACHE_MAXSIZE=20G CCACHE_BASEDIR=${PROJECT_SOURCE_DIR} CCACHE_NOHASHDIR=1
      CCACHE_DEPEND=1 CCACHE_INODECACHE=1 CCACHE_SLOPPINESS=pch_defines,time_macros ${CCACHE})
endif()

# By default, code that uses Qt's test library is compiled with a macro that contains the path of the clone.
# Clones could then never share the cached results. So this line leaves out that macro.
set_property(TARGET Qt6::Test PROPERTY INTERFACE_COMPILE_DEFINITIONS QT_TESTLIB_LIB)

find_program(MOLD mold)
if(MOLD)
  # Otherwise, a background process of mold can still have a new program open when the build starts it, which
  # then fails with "Text file busy".
  add_link_options(-fuse-ld=mold -Wl,--no-fork)
endif()

# Product code is also compiled to the intermediate format for link-time optimization, which the check for
# name clashes needs (product.cmake). The normal link ignores this format.
if(NOT SANITIZE)
  set(PRODUCT_OPTIONS -flto -ffat-lto-objects)
  add_link_options(-fno-lto)
endif()
set(TEST_OPTIONS -O1)

set(STANDARD_HEADERS
    <algorithm> <array> <charconv> <cmath> <cstdint> <cstring> <functional> <map> <memory> <mutex> <optional> <set>
    <span> <string> <string_view> <unordered_map> <unordered_set> <utility> <variant> <vector>)
set(TEST_HEADERS <filesystem> <fstream> <random> <gtest/gtest.h> <gmock/gmock.h>)
set(TOOLKIT_HEADERS
    <QApplication> <QBoxLayout> <QCheckBox> <QComboBox> <QDialog> <QKeyEvent> <QLabel> <QLineEdit> <QListWidget>
    <QMenu> <QPainter> <QPainterPath> <QPointer> <QPushButton> <QScreen> <QStyle> <QStyleOption> <QTimer>
    <QTreeWidget> <QWidget>)

function(targets_below folder result)
  get_property(targets DIRECTORY ${folder} PROPERTY BUILDSYSTEM_TARGETS)
  get_property(folders DIRECTORY ${folder} PROPERTY SUBDIRECTORIES)
  foreach(below ${folders})
    targets_below(${below} more)
    list(APPEND targets ${more})
  endforeach()
  set(${result} ${targets} PARENT_SCOPE)
endfunction()

# Sets the compiler options of each target, and assigns one of four sets of precompiled headers: for the
# product or for tests, with or without Qt. Only targets that list a Qt library themselves get a set with Qt.
function(use_precompiled_headers)
  targets_below(${PROJECT_SOURCE_DIR} targets)
  foreach(target ${targets})
    get_target_property(type ${target} TYPE)
    get_target_property(sources ${target} SOURCES)
    if(type MATCHES "INTERFACE|UTILITY" OR NOT sources MATCHES "\\.cpp" OR sources MATCHES "\\.c(;|$)")
      continue()
    endif()

    get_target_property(libraries ${target} LINK_LIBRARIES)
    set(name precompiled)
    set(headers ${STANDARD_HEADERS})
    set(options ${PRODUCT_OPTIONS})
    set(needs Threads::Threads)
    if(libraries MATCHES "GTest::")
      string(APPEND name _test)
      list(APPEND headers ${TEST_HEADERS})
      set(options ${TEST_OPTIONS})
      list(APPEND needs GTest::gmock)
    endif()
    if(libraries MATCHES "Qt6::(Widgets|PrintSupport)")
      string(APPEND name _qt)
      list(APPEND headers ${TOOLKIT_HEADERS})
      list(APPEND needs Qt6::Widgets)
    endif()

    if(NOT TARGET ${name})
      file(CONFIGURE OUTPUT ${PROJECT_BINARY_DIR}/precompiled.cpp CONTENT "")
      add_library(${name} OBJECT EXCLUDE_FROM_ALL ${PROJECT_BINARY_DIR}/precompiled.cpp)
      target_precompile_headers(${name} PRIVATE ${headers})
      target_compile_options(${name} PRIVATE ${options})
      target_link_libraries(${name} PRIVATE ${needs})
    endif()
    target_compile_options(${target} PRIVATE ${options} -Wno-error=invalid-pch)
    target_precompile_headers(${target} REUSE_FROM ${name})
  endforeach()
endfunction()
