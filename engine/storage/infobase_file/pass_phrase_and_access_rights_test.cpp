/*
 * Creates small files with each kind of protection, and opens them with right, wrong and missing
 * pass phrases. The checks compare error codes, message texts and page contents: code 8 is for a
 * pass phrase that doesn't open the file, and code 1 for other failures. Protection that normal
 * calls can't produce is written directly into the info block with `SetInfo`. A fake rights
 * manager is installed through the loader, and has to be removed again at the end of its test.
 */
#include "engine/storage/infobase_file/page_encryption.h"
#include "engine/storage/infobase_file/test_infobase.h"

namespace storage {
namespace {

class SecurityTest : public PageFileTest {};

TEST_F(SecurityTest, OnlyCorrectPassPhraseOpensFile) {
  for (int32_t mode : {1, 2, 3}) {
    const ENCRYPTIONINFO security = MakeEncryptionInfo(mode, "Sesame");
    Create(10, &security);
    const bool isEncrypted = mode > 1;
    // Page 5 is filled with the byte 5, which is visible in the file only in mode 1.
    EXPECT_EQ(ReadBytes(5 * kPageSize + 100, 8) != std::string(8, '\5'), isEncrypted);
    // Upper and lower case and a space at the end matter, and an empty pass phrase is no
    // exception.
    for (const char* wrong : {"sesame", "Sesame ", ""}) {
      ExpectError(8, "Invalid Password", [&] {
        PageFile file;
        OpenWithPassPhrase(file, wrong);
      });
    }
    ExpectError(8, "Invalid Password",
                [] { PageFile().Construct(kInfobaseName, MakeOptions(kOpenForEditing)); });

    Page page;
    {
      PageFile file;
      OpenWithPassPhrase(file, "Sesame");
      file.ReadPage(5, page.data());
      // Bytes 2 and 3 are taken from the page that was read, so they are not compared.
      EXPECT_EQ(page, ([&] {
                  Page right = MakePage(5);
                  right[2] = page[2];
                  right[3] = page[3];
                  return right;
                }()));
      EXPECT_EQ(file.GetFileData().pageCount, 10u);
      // Unlike a failed attempt to open the file, a wrong old pass phrase gives code 1.
      ExpectError(1, "Invalid Password", [&] { file.ChangeTavPassPhrase("no", "Open"); });
      file.ChangeTavPassPhrase("Sesame", "Open");
    }
    ExpectError(8, "Invalid Password", [] {
      PageFile file;
      OpenWithPassPhrase(file, "Sesame");
    });
    PageFile file;
    OpenWithPassPhrase(file, "Open");
    // This page was written under the old pass phrase, and must still be readable after the
    // change.
    file.ReadPage(9, page.data());
    EXPECT_EQ(page[50], 9);
    if (isEncrypted) {
      ExpectError(1, "cannot remove the password", [&] { file.ChangeTavPassPhrase("Open", ""); });
    } else {
      // A file that is only protected can lose its pass phrase. It then opens without one, and an
      // empty old pass phrase allows a new one to be set.
      file.ChangeTavPassPhrase("Open", "");
      PageFile().Construct(kInfobaseName, MakeOptions(kOpenForEditing));
      file.ChangeTavPassPhrase("", "Again");
      ExpectError(8, "Invalid Password",
                  [] { PageFile().Construct(kInfobaseName, MakeOptions(kOpenForEditing)); });
    }
  }
}

TEST_F(SecurityTest, ShadowUsesPassPhraseOfMaster) {
  const ENCRYPTIONINFO security = MakeEncryptionInfo(2, "Sesame");
  Create(10, &security);
  ENCRYPTIONINFO shadow;
  {
    PageFile master;
    OpenWithPassPhrase(master, "Sesame");
    master.CopyTavSecureTavHdrData(shadow);
  }
  // `mode` and `passPhrase` are not set here. Both the encryption and the pass phrase must come
  // from the master.
  shadow.parentMode = 2;
  shadow.modeFromParent = true;
  // Has to be read now, because the next `Create` replaces the file.
  const std::string masterHeader = ReadBytes(336, 48);
  Create(10, &shadow);
  // The first 4 bytes are skipped because they contain the version and the flags, which are the
  // same in both files.
  EXPECT_NE(ReadBytes(336 + 4, 16), masterHeader.substr(4, 16)) << "every file has salt and keys of its own";
  ExpectError(8, "Invalid Password", [] {
    PageFile file;
    OpenWithPassPhrase(file, "Open");
  });
  PageFile file;
  OpenWithPassPhrase(file, "Sesame");
  EXPECT_TRUE(file.IsEncrypted());
}

TEST_F(SecurityTest, RejectsUnknownProtection) {
  Create();
  // Replaces the info block of an unprotected file, so that its header has only this version and
  // these flags.
  auto change = [](uint16_t version, uint16_t flags) {
    PageFile file;
    file.Construct(kInfobaseName, MakeOptions(kOpenForEditing));
    InfoBlock info;
    common::StoreLittleEndian(&info.cipherHeader[0], version);
    common::StoreLittleEndian(&info.cipherHeader[2], flags);
    file.SetInfo(info);
  };
  // The current version with the flag for encryption, but without the one for protection.
  change(1027, 2);
  ExpectError(1, "is not an infobase",
              [] { PageFile().Construct(kInfobaseName, MakeOptions(kOpenForEditing)); });
  // The previous header prevents the file from being opened, so `change` needs a new file.
  Create();
  // The flags are 0, so the version alone must cause the error.
  change(1028, 0);
  ExpectError(1, "newer version of security",
              [] { PageFile().Construct(kInfobaseName, MakeOptions(kOpenForEditing)); });
}

// Grants access to a single user, and returns the pass phrase of the file.
struct FakeRightsServer : RightsServer {
  AccessGrant RequestAccess(const AccessRequest& request) override {
    EXPECT_EQ(request.infoBlock.size(), 144u);
    if (request.passPhrase != "me") throw common::CException(3, "Who are you?");
    AccessGrant grant;
    grant.ticket = 17;
    grant.privileges = 0x1000005;
    grant.userName = "Judge";
    common::StoreLittleEndian<uint16_t>(&grant.block[0], 528);
    std::copy(phrase.begin(), phrase.end(), &grant.block[2]);
    return grant;
  }
  void ReleaseTicket(uintptr_t ticket) noexcept override { releasedTicket = ticket; }
  // Static, because each `PageFile` gets a server object of its own, and the test reads this value
  // after that object is gone.
  static inline uintptr_t releasedTicket;
  static inline std::string phrase;
};

TEST_F(SecurityTest, RightsManagerControlsAccess) {
  const ENCRYPTIONINFO security = MakeEncryptionInfo(2, "Sesame");
  Create(10, &security);
  {
    PageFile file;
    OpenWithPassPhrase(file, "Sesame");
    InfoBlock info = file.GetInfo();
    info.rightsManager = {'R'};
    file.SetInfo(info);
    // The old pass phrase is correct, so the rights manager is the only reason for the error.
    ExpectError(1, "rights managed", [&] { file.ChangeTavPassPhrase("Sesame", "Open"); });
  }
  TAVUSERSESSIONRIGHTS rights;
  PageFileOptions options = MakeOptions(kOpenForEditing);
  options.rights = &rights;
  auto open = [&] { PageFile().Construct(kInfobaseName, options); };
  // No loader is set yet, so there is no server.
  ExpectError(1, "rights manager failed to initialize", open);
  SetRightsServerLoader(
      []() -> std::unique_ptr<RightsServer> { return std::make_unique<FakeRightsServer>(); });
  // The exception of the server must reach the caller with its own code, 3.
  ExpectError(3, "Who are you?", open);
  options.passPhrase = "me";
  FakeRightsServer::phrase = "wrong";
  ExpectError(1, "Information returned from the Infobase Rights Manager is not valid", open);
  FakeRightsServer::phrase = "Sesame";
  // The failed attempt above also received a ticket and may have released it.
  FakeRightsServer::releasedTicket = 0;
  {
    PageFile file;
    file.Construct(kInfobaseName, options);
    Page page;
    file.ReadPage(5, page.data());
    EXPECT_EQ(page[50], 5);
    EXPECT_EQ(FakeRightsServer::releasedTicket, 0u);
  }
  EXPECT_EQ(FakeRightsServer::releasedTicket, 17u);
  EXPECT_EQ(rights.privileges, 0x1000005u);
  // Only the shared bit is copied from 0x1000005, not the 5.
  EXPECT_EQ(rights.secondPrivileges, 0x1000000u);
  EXPECT_EQ(rights.userName, "Judge");
  EXPECT_FALSE(rights.granted);
  // From here on, asking the rights manager would fail.
  SetRightsServerLoader(nullptr);
  PageFile file;
  OpenWithPassPhrase(file, "Sesame");  // the pass phrase also opens the file without the rights manager
}

}  // namespace
}  // namespace storage
