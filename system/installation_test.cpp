// The installed tree works by itself, wherever it lies, for a user who cannot write to it.
#include <gmock/gmock.h>

#include "platform/test_folder.h"

namespace system_test {
namespace {

using testing::AllOf;
using testing::HasSubstr;
using testing::Not;

std::string Shell(const std::string& command) {
  FILE* pipe = popen(("(" + command + ") 2>&1").c_str(), "r");
  std::string output;
  for (int c; (c = fgetc(pipe)) != EOF;) output += static_cast<char>(c);
  EXPECT_EQ(pclose(pipe), 0) << command << '\n' << output;
  return output;
}

TEST(Installation, ServesAProgramOfTheUsersOwn) {
#ifdef SANITIZED
  GTEST_SKIP() << "Only the plain build is installed.";
#endif
  std::string folder = testing::TempDir() + "installed_XXXXXX";  // where programs may run
  ASSERT_TRUE(mkdtemp(folder.data()));
  const std::string in = "cd " + folder + " && ", build = platform::BuiltFile("");
  Shell(in + "chmod 755 . && cmake --install " + build +
        " --prefix first && mv first suite && chmod -R a-w suite");
  EXPECT_THAT(Shell(in + "cat suite/lib/brixa/settings/machine.txt; ldd suite/lib/brixa/*.so suite/bin/*"),
              Not(HasSubstr(build)));
  EXPECT_THAT(Shell(in + "ls suite/bin"), HasSubstr("wordbook"));
  EXPECT_THAT(Shell(in + "cd suite/share && cat mime/globs2 applications/mimeinfo.cache"),
              AllOf(HasSubstr("application/x-brixa-infobase:*.tav"),
                    HasSubstr("application/x-brixa-infobase=brevio.desktop"),
                    HasSubstr("application/x-brixa-query-template=stencil.desktop")));

  Shell(in + "g++ " + build +
        "sources/examples/garden.cpp -Isuite/include/brixa -Lsuite/lib/brixa -l:tavmgr4.so" +
        " -Wl,-rpath,$PWD/suite/lib/brixa -o garden && mkdir -m 777 home");
  const std::string asUser = geteuid() == 0 ? "setpriv --reuid=65534 --regid=65534 --clear-groups " : "";
  EXPECT_THAT(Shell(in + "cd home && " + asUser + "env -i HOME=$PWD ../garden"), HasSubstr("*water*"));
  Shell("chmod -R u+w " + folder + " && rm -r " + folder);
}

}  // namespace
}  // namespace system_test
