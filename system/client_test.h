// Fixture for tests that use infobases only through the public API, like programs by third parties
#pragma once

#include <gmock/gmock.h>

#include <string>
#include <vector>

#include "manager/tav.h"
#include "platform/test_folder.h"

// Starts the library and one session for each test, and wraps its calls in helpers that report a
// failed one with the library's own error text. Records are written as lists of Token: Prepend
// creates a record and hands it to Write, which also closes it, while Find runs a query through
// Page and gathers the texts. SetUp has to succeed first, since Open needs `session_`.
#define ASSERT_TAV(call) ASSERT_EQ(call, TAV_OK) << Tav_GetErrorA()
// ASSERT_TAV returns from the function at a failure, so it fits only where no value is returned;
// Open and the constructor of Page need this one, which goes on.
#define EXPECT_TAV(call) EXPECT_EQ(call, TAV_OK) << Tav_GetErrorA()

namespace system_test {

struct Token {
  uint32_t code;
  uintptr_t a = 0, b = 0;
};

inline uintptr_t ToAddress(const void* data) {
  return reinterpret_cast<uintptr_t>(data);
}
// Holds the address of the characters, not a copy, so they must outlive the write.
inline Token Text(std::string_view text) {
  return {TXR_TEXT, ToAddress(text.data()), text.size()};
}

class ClientTest : public platform::TestFolder {
 protected:
  void SetUp() override {
    ASSERT_TAV(Tav_Initialize(0x409));
    ASSERT_TAV(Tav_CreateSession(&session_));
  }
  void TearDown() override { Tav_Terminate(); }

  tagTAV* Open(const char* file, uint32_t access, const char* passPhrase = "") {
    tagTAVOPENOPTIONSA options;
    TAV_INIT(options);
    options.access = access;
    strcpy(options.passPhrase, passPhrase);
    tagTAV* infobase = nullptr;
    EXPECT_TAV(Tav_OpenInfobaseA(session_, file, &options, &infobase));
    return infobase;
  }

  static void Write(tagTAVRECORD* record, const std::vector<Token>& tokens) {
    for (const Token& token : tokens) EXPECT_TAV(Tav_WriteRecordA(record, token.code, token.a, token.b));
    EXPECT_TAV(Tav_CloseRecord(record, nullptr));
  }
  static void Prepend(tagTAV* infobase, const std::vector<Token>& tokens) {
    tagTAVRECORD* record;
    // A failure returns here, before Write could use the unset `record`.
    ASSERT_TAV(Tav_CreateRecord(infobase, nullptr, nullptr, &record));
    Write(record, tokens);
  }

  // The results of a query. The destructor closes the query.
  struct Page {
    Page(tagTAV* infobase, const std::string& query, const char* view) {
      EXPECT_TAV(Tav_CreateBinderA(infobase, query.c_str(), 1, &view, &page, &binder));
    }
    ~Page() {
      if (binder) Tav_DestroyBinder(binder);
    }
    uint32_t Count() const {
      tagTAVCOUNT count;
      TAV_INIT(count);
      if (page) {
        EXPECT_TAV(Tav_GetCount(page, &count));
      }
      return count.view;
    }
    tagTAVID Id(uint32_t index) const {
      tagTAVID id{};
      EXPECT_TAV(Tav_GetRecordID(page, index, &id));
      return id;
    }

    tagTAVPAGE* page = nullptr;
    tagTAVBINDER* binder = nullptr;
  };

  // Returns the texts of all records that match the query, or of all records if the query is empty.
  static std::vector<std::string> Find(tagTAV* infobase, const std::string& query = "") {
    const Page hits(infobase, query, query.empty() ? "" : "[include:[hitrecords][fulltext]]");
    // Reverses Text: `a` is the address and `b` the length. Tokens with other codes are skipped.
    // It captures nothing, so that it can be passed as a plain function; the string to fill
    // arrives through `text`.
    const auto take = [](void* text, uint32_t code, uintptr_t a, uintptr_t b) {
      if (code == TXR_TEXT) static_cast<std::string*>(text)->append(reinterpret_cast<const char*>(a), b);
      return 1;
    };
    std::vector<std::string> texts(hits.Count());
    for (uint32_t i = 0; i < texts.size(); ++i)
      EXPECT_TAV(Tav_ReadPageRecordsA(hits.page, i, 1, take, &texts[i]));
    return texts;
  }

  tagTAVSESSION* session_ = nullptr;
};

}  // namespace system_test
