#include "uikit/base/key.h"

#include <gmock/gmock.h>

#include <fstream>
#include <map>
#include <random>

#include "common/ascii_case.h"
#include "common/registry_options.h"
#include "platform/test_folder.h"
#include "platform/user_and_machine_settings.h"

namespace uikit {
namespace {

using testing::ElementsAre;

class KeyTest : public platform::TestFolder {
 protected:
  const Key user_{KeyRoot::kUser, "Software\\Brixa\\4\\Test"};
  const Key machine_{KeyRoot::kMachine, user_.GetPath()};
  const Key both_{KeyRoot::kBoth, user_.GetPath()};
};

// The expected contents of a key. Values and subkeys are stored under their names in lowercase.
struct Tree {
  std::string text;
  std::map<std::string, std::string> values;
  std::map<std::string, Tree> subkeys;
  bool operator==(const Tree&) const = default;
};

Tree ReadTree(const Key& key) {
  Tree tree{key.Read().value()};
  for (const auto& [name, text] : key.GetValues()) {
    tree.values[common::ToAsciiLower(name)] = text;
    EXPECT_EQ(key.Read(name), text);
  }
  for (const std::string& name : key.GetSubkeyNames()) {
    tree.subkeys[common::ToAsciiLower(name)] = ReadTree(key.Open(name).value());
  }
  return tree;
}

void ChangeAtRandom(const Key& root, Tree* tree, std::mt19937* random) {
  const char* const kNames[] = {"a", "A", "*a", "?a", "b c", "b_c", "x=y/z"};
  auto pick = [&] { return std::string(kNames[(*random)() % std::size(kNames)]); };
  std::vector<std::string> steps((*random)() % 3);
  Key key = root;
  for (std::string& step : steps) key = key.GetSubkey(step = pick());
  auto find = [&](bool make) {
    Tree* at = tree;
    for (const std::string& step : steps) {
      if (at)
        at = make || at->subkeys.contains(common::ToAsciiLower(step))
                 ? &at->subkeys[common::ToAsciiLower(step)]
                 : nullptr;
    }
    return at;
  };
  const std::string name = pick(), lower = common::ToAsciiLower(name);
  const std::string text = (*random)() % 4 ? " line\n" + std::to_string((*random)() % 100) : "";
  Tree* found = find(false);
  ASSERT_EQ(key.Exists(), found != nullptr);
  switch ((*random)() % 6) {
    case 0:
      ASSERT_TRUE(key.Create());
      find(true);
      break;
    case 1:
      ASSERT_TRUE(key.Write("", text));
      find(true)->text = text;
      break;
    case 2:
    case 3:
      ASSERT_TRUE(key.Write(name, text));
      find(true)->values[lower] = text;
      break;
    case 4:
      ASSERT_EQ(key.DeleteValue(name), found && found->values.erase(lower));
      break;
    default:
      ASSERT_EQ(key.Delete(name), found && found->subkeys.erase(lower));
  }
}

TEST_F(KeyTest, BehavesLikeATreeInMemory) {
  std::mt19937 random(7);
  Tree installed;
  ASSERT_TRUE(machine_.Create());
  for (int i = 0; i < 150; ++i) ChangeAtRandom(machine_, &installed, &random);
  // When both roots are read together, they must behave like a single tree that starts as a copy of the
  // installation's settings.
  Tree seen = installed;
  for (int round = 0; round < 12; ++round) {
    const Tree before = seen;
    KeyBatch batch;
    const Key key = round % 2 ? both_.InBatch(batch) : both_;
    for (int i = 0; i < 25; ++i) {
      ChangeAtRandom(key, &seen, &random);
      ASSERT_EQ(ReadTree(key), seen) << round << ' ' << i;
    }
    ASSERT_EQ(ReadTree(both_), round % 2 ? before : seen);
    ASSERT_TRUE(batch.Commit());
    ASSERT_EQ(ReadTree(both_), seen);
  }
  EXPECT_EQ(ReadTree(machine_), installed);
}

TEST_F(KeyTest, OptionsAreStoredAsSubkeys) {
  ASSERT_TRUE(common::WriteOption(common::kUserRoot, user_.GetPath(), "2", "two"));
  ASSERT_TRUE(user_.GetSubkey("10").Write("", "ten") && user_.WriteNumber("Zoom", -120));
  EXPECT_THAT(user_.GetSubkeyNames(), ElementsAre("10", "2"));
  EXPECT_EQ(user_.GetSubkey("2").Read(), "two");
  EXPECT_EQ(user_.ReadNumber("zoom"), -120);
  EXPECT_EQ(user_.GetSubkey("2").ReadNumber(""), std::nullopt);

  std::vector<std::string> options;
  std::string name, text;
  for (common::CRegistryIterator i(common::kUserRoot, user_.GetPath()); i.GetName(&name, &text); ++i) {
    options.push_back(text);
  }
  EXPECT_THAT(options, ElementsAre("ten", "two"));
}

TEST_F(KeyTest, EmptyPathsAndUncommittedBatchesChangeNothing) {
  ASSERT_TRUE(user_.Write("Name", "kept"));
  EXPECT_FALSE(user_.Delete("") || user_.Delete("\\"));
  {
    KeyBatch batch;
    EXPECT_TRUE(user_.InBatch(batch).DeleteValue("Name"));
  }
  EXPECT_EQ(user_.Read("Name"), "kept");
}

TEST_F(KeyTest, RegistrationFallsBackToTheUsersSettings) {
  const std::string file = platform::GetSettingsFolder(platform::SettingsRoot::kMachine) + "/machine.txt";
  std::filesystem::remove(file);
  std::filesystem::create_directory(file);  // a folder with this name prevents the settings file from being
                                            // written
  EXPECT_FALSE(machine_.Write("Name", "a"));
  KeyBatch batch;
  EXPECT_TRUE(machine_.InBatch(batch).Write("Name", "b"));
  EXPECT_TRUE(batch.CommitWithUserFallback());
  EXPECT_EQ(both_.Read("Name"), "b");
}

// Runs the next test (KeysOwnRoot) in a copy of this program, because "Brixa4.PRX" must be in the folder of
// the program that reads it.
TEST_F(KeyTest, FileInTheProgramFolderRenamesTheRootKey) {
  ASSERT_TRUE(user_.GetSubkey("Other").Write("", "installation"));
  std::string folder = testing::TempDir() + "program_XXXXXX";
  ASSERT_TRUE(mkdtemp(folder.data()));
  std::filesystem::copy_file(platform::GetProgramPath(), folder + "/program");
  std::ofstream(folder + "/Brixa4.PRX") << "  Acme Press\n";
  const std::string libraries = platform::GetBuildPath("bin");
  const std::string command = "KEYS_OWN_ROOT=1 LD_LIBRARY_PATH='" + libraries + "' " + folder +
                              "/program --gtest_filter=KeysOwnRoot.* > /dev/null";
  EXPECT_EQ(system(command.c_str()), 0);
  std::filesystem::remove_all(folder);
  EXPECT_THAT(user_.GetSubkeyNames(), ElementsAre("Other"));
}

TEST(KeysOwnRoot, WritesAndDeletes) {
  if (!getenv("KEYS_OWN_ROOT")) return;
  const std::string moved = PubPath_InsertPubPath("SOFTWARE\\BRIXA\\4\\Test");
  EXPECT_EQ(moved, "Software\\Acme Press\\4\\Test");
  EXPECT_EQ(PubPath_InsertPubPath("Software\\Brixa4\\Test"), "Software\\Brixa4\\Test");
  const Key root(KeyRoot::kUser, "");
  ASSERT_TRUE(root.Create("Software\\Brixa\\4\\Test\\Own"));
  EXPECT_THAT(root.GetSubkey(moved).GetSubkeyNames(), ElementsAre("Own"));
  EXPECT_TRUE(root.Delete("Software\\Brixa\\4\\Test"));
  EXPECT_FALSE(root.Open(moved));
}

}  // namespace
}  // namespace uikit
