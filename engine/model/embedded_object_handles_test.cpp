#include "engine/model/embedded_object_handles.h"

#include <fstream>
#include <random>

#include "engine/model/style_and_property_storage.h"
#include "engine/model/test_definitions.h"
#include "platform/file.h"

namespace engine {
namespace {

using testing::ElementsAre;

class ObjectTest : public DefinitionTest {
 protected:
  void SetUp() override {
    DefinitionTest::SetUp();
    tav = CreateSaved("Law.tav");
  }
  tagSRVOBJECT* Make(const char* name, const std::string& content) {
    tagSRVOBJECT* object;
    EXPECT_EQ(Srv_CreateObject(tav, "Picture", name, nullptr, &id, &object, &version, error), 0) << error;
    if (object) Write(object, content);
    return object;
  }
  void Write(tagSRVOBJECT* object, const std::string& content) {
    for (size_t at = 0; at < content.size(); at += 100000) {
      const std::string piece = content.substr(at, 100000);
      EXPECT_EQ(Srv_WriteObject(object, piece.data(), static_cast<uint32_t>(piece.size()), &version, error),
                0)
          << error;
    }
  }
  tagSRVOBJECT* OpenObject(const tagTAVID& object, uint32_t access) {
    tagSRVOBJECT* opened;
    EXPECT_EQ(Srv_OpenObject(tav, &object, access, &size, &opened, &version, error), 0) << error;
    return opened;
  }
  std::string Read(const tagTAVID& which, uint32_t offset = 0) {
    tagSRVOBJECT* object = OpenObject(which, 1);
    std::string content(size, '\0');
    uint32_t read = 0;
    EXPECT_EQ(Srv_ReadObject(object, content.data(), size, offset, &read, &version, error), 0) << error;
    content.resize(read);
    EXPECT_EQ(Srv_CloseObject(object, 0, error), 0) << error;
    return content;
  }
  int32_t WriteProperty(uint32_t type, const char* name, std::string_view value) {
    return Srv_WriteProperty(tav, &id, type, name, value.data(), static_cast<uint32_t>(value.size()),
                             &version, error);
  }
  // Returns the value of a property of the current object, or "-" if there is no such property.
  std::string ReadProperty(uint32_t type, const char* name) {
    std::string value = "-";
    const auto take = [](void* user, const tagTAVID*, uint32_t, const char*, const void* bytes,
                         uint32_t count) {
      static_cast<std::string*>(user)->assign(static_cast<const char*>(bytes), count);
    };
    result = Srv_ReadProperty(tav, &id, type, name, take, &value, &version, error);
    return value;
  }

  uint32_t size = 0;
};

std::string Noise(size_t size) {
  std::mt19937 random(1);
  std::string text(size, '\0');
  for (char& c : text) c = static_cast<char>(random());
  return text;
}

TEST_F(ObjectTest, ReadsStoredContent) {
  const std::string noise = Noise(10 << 20);
  for (const std::string& content :
       {std::string(), std::string("x"), std::string(500000, 'a'), noise.substr(0, 5000), noise,
        std::string(9 << 20, 'a') + noise.substr(0, 500000)}) {
    const std::string name = "Map " + std::to_string(content.size());
    ASSERT_EQ(Srv_CloseObject(Make(name.c_str(), content), 1, error), 0) << error;
    const tagTAVID map = id;
    Commit(tav);
    EXPECT_TRUE(Read(map) == content);
    EXPECT_EQ(size, content.size());
    EXPECT_TRUE(Read(map, 100) == content.substr(std::min<size_t>(100, content.size())));
    char className[TAV_NAME_SIZE], found[TAV_NAME_SIZE];
    ASSERT_EQ(Srv_GetObjectName(tav, &map, className, found, &version, error), 0) << error;
    EXPECT_STRCASEEQ(className, "Picture");
    EXPECT_EQ(found, name);
  }
}

TEST_F(ObjectTest, DoesntKeepLargeContentInMemory) {
#ifdef __SANITIZE_ADDRESS__
  constexpr size_t kMaxIncrease = 1 << 20;  // the sanitizer doesn't reuse freed memory immediately
#else
  constexpr size_t kMaxIncrease = 100 << 10;
#endif
  constexpr size_t kPiece = 1 << 20, kPieces = 128;
  const auto memory = [](const std::string& name) {
    std::ifstream status("/proc/self/status");
    size_t kilobytes = 0;
    for (std::string word; status >> word && word != name;) continue;
    status >> kilobytes;
    return kilobytes;
  };
  tav = Create("New.tav");
  const std::string noise = Noise(kPiece);
  for (const std::string& piece : {noise, std::string(kPiece - 9999, 'a') + noise.substr(0, 9999)}) {
    const std::string name = piece == noise ? "Film" : "Packed film";
    tagSRVOBJECT* film = Make(name.c_str(), "");
    std::ofstream("/proc/self/clear_refs") << 5;  // resets the peak memory usage
    const size_t before = memory("VmRSS:");
    for (size_t i = 0; i < kPieces; ++i) Write(film, piece);
    ASSERT_EQ(Srv_CloseObject(film, 1, error), 0) << error;
    const tagTAVID id = this->id;
    Commit(tav);
    film = OpenObject(id, 1);
    std::string last(kPiece, '\0');
    uint32_t read = 0;
    EXPECT_EQ(Srv_ReadObject(film, last.data(), kPiece, kPiece * (kPieces - 1), &read, &version, error), 0);
    EXPECT_TRUE(last == piece);
    EXPECT_EQ(Srv_CloseObject(film, 0, error), 0);
    EXPECT_LT(memory("VmHWM:"), before + kMaxIncrease) << name;
  }
}

TEST_F(ObjectTest, ClosingKeepsOrDiscardsContent) {
  tagSRVOBJECT* object = Make("Map", "first");
  const tagTAVID map = id;
  // The new object is not visible yet, but its name is already in use.
  ExpectFailure(Srv_GetObjectID(tav, "Picture", "Map", &id, &version, error), 5, "The Resource named 'Map'");
  tagSRVOBJECT* second;
  ExpectFailure(Srv_CreateObject(tav, "picture", "map", nullptr, &id, &second, &version, error), 4,
                "A Resource with the name 'map' already exists.");
  EXPECT_EQ(second, nullptr);
  ExpectFailure(Srv_Commit(tav, nullptr, nullptr, &version, error), 1,
                "A record or object is currently open.");
  ASSERT_EQ(Srv_CloseObject(object, 0, error), 0) << error;
  EXPECT_EQ(Srv_GetObjectID(tav, "Picture", "Map", &id, &version, error), 5);

  ASSERT_EQ(Srv_CloseObject(Make("Map", "first"), 1, error), 0) << error;
  EXPECT_NE(id, map);
  const tagTAVID kept = id;
  object = OpenObject(kept, 2);
  Write(object, "second");
  EXPECT_EQ(Read(kept), "first");
  ExpectFailure(Srv_DestroyObject(tav, "Picture", "Map", &version, error), 1, "'Map' cannot be destroyed");
  ExpectFailure(Srv_RenameObject(tav, "Picture", "Map", "Plan", &version, error), 1, "A record or object");
  uint32_t read;
  ExpectFailure(Srv_ReadObject(object, nullptr, 0, 0, &read, &version, error), 1, "Internal Invalid");
  ASSERT_EQ(Srv_CloseObject(object, 0, error), 0) << error;
  EXPECT_EQ(Read(kept), "first");
  object = OpenObject(kept, 2);
  Write(object, "second");
  ASSERT_EQ(Srv_CloseObject(object, 1, error), 0) << error;
  EXPECT_EQ(Read(kept), "second");
  ASSERT_EQ(Srv_RenameObject(tav, "Picture", "Map", "PLAN", &version, error), 0) << error;
  ASSERT_EQ(Srv_RenameObject(tav, "Picture", "plan", "Plan", &version, error), 0) << error;
  EXPECT_THAT(List(SRV_OBJECTS, nullptr, nullptr, 0, true, "Picture"), ElementsAre("Plan/7"));
}

// Simulates a disk that is full when parts of a large object are moved from memory to a temporary file.
TEST_F(ObjectTest, KeepsOldContentIfWritingFails) {
  class FullDisk : public platform::FileJournal {
   public:
    FullDisk() { platform::SetFileJournal(this); }
    ~FullDisk() override { platform::SetFileJournal(nullptr); }
    int OnWrite(const std::string& path, uint64_t, const void*, size_t) override {
      return path.find("TavNew") == std::string::npos ? 0 : platform::kDiskFull;
    }
  };
  ASSERT_EQ(Srv_CloseObject(Make("Map", "first"), 1, error), 0) << error;
  const std::string noise = Noise(9 << 20);
  tagSRVOBJECT* object = OpenObject(id, 2);
  {
    const FullDisk full;
    ExpectFailure(Srv_WriteObject(object, noise.data(), 9 << 20, &version, error), 1, "Unable to write");
  }
  EXPECT_EQ(Srv_WriteObject(object, "end", 3, &version, error), 1);
  ExpectFailure(Srv_CloseObject(object, 1, error), 1, "Unable to write");
  EXPECT_EQ(Read(id), "first");
}

TEST_F(ObjectTest, StoresPropertiesOfEachOwner) {
  ASSERT_EQ(Srv_CloseObject(Make("Map", "x"), 1, error), 0) << error;
  const tagTAVID map = id;
  EXPECT_EQ(ReadProperty(1, "Width"), "-");
  ExpectFailure(result, 5, "The Resource named 'Width' could not be found.");
  ASSERT_EQ(WriteProperty(1, "Width", "12"), 0) << error;
  ASSERT_EQ(WriteProperty(1, "Height", std::string(10000, 'h')), 0) << error;
  ASSERT_EQ(WriteProperty(0, "Width", "all"), 0) << error;
  ASSERT_EQ(WriteProperty(1, "Width", "13"), 0) << error;
  ASSERT_EQ(WriteProperty(1, "Empty", ""), 0) << error;
  Commit(tav);
  EXPECT_EQ(ReadProperty(1, "Width"), "13");
  EXPECT_EQ(ReadProperty(1, "Height"), std::string(10000, 'h'));
  EXPECT_EQ(ReadProperty(1, "Empty"), "-");
  EXPECT_EQ(result, 0);
  const std::string owner = "1 " + std::to_string(static_cast<int32_t>(id.serial)) +
                            ":0:" + std::to_string(static_cast<int32_t>(id.replicaLow)) + ":" +
                            std::to_string(id.replicaHigh);
  EXPECT_THAT(List(SRV_PROPERTIES, nullptr, nullptr, 0, true, owner.c_str()),
              ElementsAre("Empty/3", "Height/0", "Width/4"));
  id = {};  // the ID is ignored for properties of the infobase
  EXPECT_EQ(ReadProperty(0, "Width"), "all");
  EXPECT_THAT(List(SRV_PROPERTIES, nullptr, nullptr, 0, true, "0 0:0:0:0"), ElementsAre("Width/7"));
  EXPECT_EQ(WriteProperty(2, "Width", "x"), 1);
  for (const char* wrong : {"", "2 0:0:0:0"}) {
    List(SRV_PROPERTIES, nullptr, nullptr, 0, true, wrong);
    ExpectFailure(result, 1, "Invalid data");
  }

  ASSERT_EQ(Srv_DestroyObject(tav, "Picture", "Map", &version, error), 0) << error;
  id = map;
  EXPECT_EQ(ReadProperty(1, "Width"), "-");
  EXPECT_EQ(ReadProperty(0, "Width"), "all");
  ASSERT_EQ(Srv_RemoveProperty(tav, &id, 0, "Width", &version, error), 0) << error;
  EXPECT_EQ(Srv_RemoveProperty(tav, &id, 0, "Width", &version, error), 5);
}

TEST(PropertyTypeName, IsTheIdInBase36) {
  EXPECT_EQ(SrvMgr_ConstructPropertyTypeName({}), "0:0:0:0");
  EXPECT_EQ(SrvMgr_ConstructPropertyTypeName({1000, 46655, 46656, 4294967295}), "rs:zzz:1000:1z141z3");
}

}  // namespace
}  // namespace engine
