// Checks that the installed product works in any folder, and for users who have no permission to change it
#include <gmock/gmock.h>

#include "platform/test_folder.h"

namespace system_test {
namespace {

using testing::AllOf;
using testing::HasSubstr;
using testing::Not;

class Installation : public testing::Test {
 protected:
  void SetUp() override {
    ASSERT_TRUE(mkdtemp(folder_.data()));
#ifdef SANITIZED
    GTEST_SKIP() << "Only the plain build is installed.";
#endif
    setenv("BUILD", build_.c_str(), 1);
    // Simulates a suite that was cloned and built in a folder whose name contains a blank, by a user whose
    // new files can't be read by others.
    Shell(
        "chmod 755 . && clone=$(realpath \"$BUILD/sources\") && ln -s \"$clone\" 'a clone' && "
        "(umask 077 && mkdir -p own/folder && touch own/folder/file) && "
        "sed \"s|$clone|$PWD/a clone|g; s|TYPE DIRECTORY FILES|& \\\"$PWD/own/\\\"|\" "
        "\"$BUILD/cmake_install.cmake\" > install.cmake");
  }
  void TearDown() override {
    Shell("cd / && chmod -R u+w " + folder_ + " && rm -r " + folder_);
  }

  std::string Shell(const std::string& command) const {
    FILE* pipe = popen(("cd " + folder_ + " && (" + command + ") 2>&1").c_str(), "r");
    std::string output;
    for (int c; (c = fgetc(pipe)) != EOF;) output += static_cast<char>(c);
    EXPECT_EQ(pclose(pipe), 0) << command << '\n' << output;
    return output;
  }

  // Programs must be allowed to run in this folder, which isn't the case in every folder for temporary files.
  std::string folder_ = testing::TempDir() + "installed_XXXXXX";
  const std::string build_ = platform::GetBuildPath("");
};

TEST_F(Installation, SupportsClientProgramsUntilItIsRemoved) {
  Shell(
      "umask 077 && cmake -DCMAKE_INSTALL_PREFIX=$PWD/first -P install.cmake && mv first suite && "
      "chmod -R a-w suite");
  EXPECT_THAT(Shell("cat suite/lib/brixa/settings/machine.txt; ldd suite/lib/brixa/*.so suite/bin/*"),
              Not(HasSubstr(build_)));
  EXPECT_THAT(Shell("ls suite/bin suite/lib/brixa/notices"),
              AllOf(HasSubstr("wordbook"), HasSubstr("wordnet-base")));
  EXPECT_EQ(Shell("find suite ! -perm -go=r"), "");
  EXPECT_EQ(Shell("readelf -WS suite/lib/brixa/*.so suite/bin/* | grep -c debug_info || true"), "0\n");
  EXPECT_THAT(Shell("cd suite/share && cat mime/globs2 applications/mimeinfo.cache"),
              AllOf(HasSubstr("application/x-brixa-infobase:*.tav"),
                    HasSubstr("application/x-brixa-infobase=brevio.desktop"),
                    HasSubstr("application/x-brixa-query-template=stencil.desktop")));

  Shell(
      "g++ suite/include/brixa/examples/garden.cpp -Isuite/include/brixa -Lsuite/lib/brixa -l:tavmgr4.so"
      " -Wl,-rpath,$PWD/suite/lib/brixa -o garden && chmod 755 garden && mkdir -m 777 home");
  Shell(
      "find suite/include/brixa -name '*.h' -printf '#include \"%P\"\n' > all.cpp && "
      "g++ -std=c++20 -fsyntax-only -Isuite/include/brixa all.cpp");
  // Third-party filters aren't linked with any library of the suite, so they must be able to use the
  // installed headers alone.
  Shell(
      "echo '#include \"filters/kit/options.h\"\nint ReadSize(tagFLTOPTREAD* options) "
      "{ return flt::FltOptGetInt(options, \"Size\", flt::FltOptGetStr(options, \"Name\").size()); }'"
      " > filter.cpp && g++ -std=c++20 -shared -fPIC -Isuite/include/brixa filter.cpp -Wl,-z,defs -o "
      "filter.so && g++ -std=c++20 -shared -fPIC -Wall -Wextra -Werror -Isuite/include/brixa "
      "suite/include/brixa/examples/recipes.cpp -Wl,-z,defs -o recipes.so");
  // Extensions of the reader are linked with the libraries for windows and infobases.
  Shell(
      "g++ -std=c++20 -shared -fPIC -Wall -Wextra -Werror -Isuite/include/brixa "
      "suite/include/brixa/examples/book_title.cpp suite/lib/brixa/desk.so suite/lib/brixa/tavmgr4.so "
      "-Wl,-z,defs -o booktitle.so");
  const std::string asUser = geteuid() == 0 ? "setpriv --reuid=65534 --regid=65534 --clear-groups " : "";
  EXPECT_THAT(Shell("cd home && " + asUser + "env -i HOME=$PWD ../garden"), HasSubstr("*water*"));

  Shell(
      "chmod -R u+w suite && mv suite 'a suite' && "
      "cp -al 'a suite' linked && mv linked/lib/brixa elsewhere && ln -s ../../elsewhere linked/lib/brixa");
  EXPECT_EQ(Shell("linked/lib/brixa/uninstall && find linked elsewhere"), "linked\nelsewhere\n");
  EXPECT_EQ(
      Shell("mkdir -p other/share && CDPATH=$PWD/other 'a suite/lib/brixa/uninstall' && find 'a suite'"),
      "a suite\n");
}

TEST_F(Installation, KeepsWordsThatUsersAdded) {
  const std::string install = "cmake -DCMAKE_INSTALL_PREFIX=$PWD/suite -P install.cmake";
  Shell(install + " && umask 077 && suite/bin/wordbook 'Add, car, Synonym: roadster' tavenu4.dll");
  EXPECT_EQ(Shell("find suite ! -perm -go=r"), "");

  Shell("mkdir own/ENU && echo tried > own/ENU/ZREDIT.LEX && " + install);
  EXPECT_THAT(Shell("suite/lib/brixa/uninstall"), HasSubstr("suite/lib/brixa"));
  EXPECT_EQ(Shell("find suite -type f"), "suite/lib/brixa/ENU/ZREDIT.LEX\n");
  Shell(install);
  EXPECT_THAT(Shell("suite/bin/wordbook 'Print: car' tavenu4.dll"), HasSubstr("roadster"));
}

using RunScript = Installation;

// Simulates a computer with package sources that no longer exist, and a shell with variables that could
// change how the scripts work.
TEST_F(RunScript, WorksWithOutdatedPackageSourcesAndOddVariables) {
  Shell(
      "mkdir -p bin clone/tools && cp \"$BUILD/sources/run\" \"$BUILD/sources/CMakePresets.json\" clone && "
      "cp \"$BUILD/sources/tools/build\" clone/tools && echo not-yet-there > clone/tools/packages.txt && "
      "echo 'test $1 != update' > bin/apt-get && echo '\"$@\"' > bin/sudo && chmod +x bin/* && "
      "echo 'cmake_minimum_required(VERSION 3.25)\nproject(small LANGUAGES CXX)\n"
      "add_custom_target(scripture COMMAND install -D /bin/echo examples/scripture)' > clone/CMakeLists.txt");
  const std::string run =
      "unset DISPLAY WAYLAND_DISPLAY; export PATH=$PWD/bin:$PATH XDG_DATA_HOME=$PWD CDPATH=$PWD "
      "POSIXLY_CORRECT=1 CXX=false CMAKE_TOOLCHAIN_FILE=none; clone/run faith";
  Shell(run);
  EXPECT_THAT(Shell(run), testing::EndsWith("/brixa/king-james.tav faith\n"));
}

TEST_F(Installation, PackageContainsNoPathsOfThisComputer) {
  Shell("DESTDIR=$PWD/package cmake -DCMAKE_INSTALL_PREFIX=/usr -P install.cmake");
  EXPECT_EQ(Shell("find package -name '*.cache'"), "");
  EXPECT_THAT(Shell("cat package/usr/lib/brixa/settings/machine.txt"),
              AllOf(HasSubstr("= urlfetch.so"), HasSubstr("/usr/lib/brixa"), Not(HasSubstr("package"))));
}

TEST_F(Installation, RequiresCompleteBuild) {
  Shell("sed -i s/product.complete/nothing/ install.cmake");
  EXPECT_THAT(Shell("! cmake -DCMAKE_INSTALL_PREFIX=$PWD/suite -P install.cmake && ! test -e suite"),
              HasSubstr("tools/build plain product"));
}

}  // namespace
}  // namespace system_test
