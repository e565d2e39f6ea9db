// For tests: a real infobase that is searched and read with the functions in engine/engine_interface.h.
#pragma once

#include <string>
#include <vector>

#include "common/record_text_parser.h"
#include "engine/index/index_update.h"
#include "engine/model/test_records.h"
#include "engine/retrieval/binder.h"
#include "engine/retrieval/permitted_records_query.h"
#include "engine/retrieval/test_infobase.h"

namespace retrieval {

// SetUp leaves a newly created infobase in `tav`. A test then adds records with Append, opens
// pages with OpenBinder and examines them with Read or Count. The events of the pages collect in
// `events` unless a derived class overrides OnEvent.
class PagesTest : public engine::RecordsTest {
 protected:
  struct Event {
    tagSRVPAGE* page;
    uint32_t event, first, count;
    friend bool operator==(const Event&, const Event&) = default;
  };

  // Both services are registered before Create, so that the infobase is created with them in
  // place. If Create fails, the fatal assertion keeps the test body from running.
  void SetUp() override {
    RecordsTest::SetUp();
    engine::GetServiceRegistry().index = &engine::GetIndexService();
    engine::GetServiceRegistry().queries = &GetQueryService();
    tav = Create("Law.tav");
    ASSERT_EQ(result, 0) << error;
  }

  STAVID AddField(const char* name, uint32_t type, uint32_t options) {
    const engine::Format format;
    STAVID id{};
    EXPECT_EQ(Srv_AddField(tav, name, type, options, &format.character, 0, nullptr, &id, &version, error), 0)
        << error;
    return id;
  }
  // Adds a record after the one that was written last.
  STAVID Append(const std::string& text, const STAVID& level = {}) {
    // `last` is both the predecessor that is passed in and the new record, so successive calls
    // form a chain. The first call passes the zero id.
    last = Write(tav, last, text, level);
    EXPECT_EQ(result, 0) << error;
    return last;
  }

  virtual void OnEvent(const Event& event) { events.push_back(event); }
  // `pages` receives the handles of the pages.
  tagSRVBINDER* OpenBinder(const std::string& query, const std::vector<const char*>& descriptions) {
    tagSRVBINDER* binder = nullptr;
    // The vector gets its final size before the call because Srv_CreateBinder receives a raw
    // pointer to its elements.
    pages.assign(descriptions.size(), nullptr);
    // The lambda captures nothing, so that it converts to a plain function pointer. The fixture
    // travels through `user` instead and must exist for as long as events can arrive.
    const SrvPageEventProc proc = [](void* user, tagSRVPAGE* page, uint32_t event, uint32_t first,
                                     uint32_t count) {
      static_cast<PagesTest*>(user)->OnEvent({page, event, first, count});
    };
    result = Srv_CreateBinder(tav, query.c_str(), static_cast<uint32_t>(descriptions.size()),
                              descriptions.data(), proc, this, pages.data(), &binder, &version, error);
    return binder;
  }

  // Returns the text of each record with short symbols for the tokens: {hit}, <key words>, (heading),
  // \field!, / for the end of a paragraph, | for the end of a piece, and #code=value for all others.
  std::vector<std::string> Read(tagSRVPAGE* page, uint32_t first = 0, uint32_t count = UINT32_MAX) {
    std::vector<std::string> records;
    const SrvRecordTextProc take = [](void* user, const tagTAVID*, const void* bytes,
                                      uint32_t size) -> int32_t {
      std::string shown;
      // This inner callback has its own `user`, which points to the string of the current record,
      // while the outer one points to the list of records.
      const TXRPROC token = [](void* user, uint32_t code, uintptr_t a, uintptr_t b) {
        std::string& shown = *static_cast<std::string*>(user);
        switch (code) {
          case TXR_RECORD_ID:
          case TXR_VALUE_A:
          case TXR_LEVEL_ID:
          case TXR_LINK:
            break;
          case TXR_TEXT:
          case TXR_DATA_BLOCK:
            // For these tokens, `a` is the address of the bytes and `b` is their number.
            shown.append(reinterpret_cast<const char*>(a), b);
            break;
          case TXR_SPAN_A:
            // A nonzero `a` marks the beginning of a span and zero its end. The other paired
            // symbols work in the same way.
            shown += a ? '{' : '}';
            break;
          case TXR_SPAN_B:
            shown += a ? '<' : '>';
            break;
          case TXR_MARK_A:
            shown += '|';
            break;
          case TXR_CUSTOM_HEADING:
            shown += a ? '(' : ')';
            break;
          case TXR_END_PARA:
            shown += '/';
            break;
          case TXR_FIELD:
            shown += a ? '\\' : '!';
            break;
          default:
            // Tokens without a symbol stay visible, so that a test notices them. For example, code
            // 40 with the value 2 becomes "#40=2 ".
            shown += '#' + std::to_string(code) + '=' + std::to_string(a) + ' ';
        }
        return 1;
      };
      common::CReadSIF(token, &shown, common::Bytes(static_cast<const uint8_t*>(bytes), size));
      static_cast<std::vector<std::string>*>(user)->push_back(shown);
      return 1;
    };
    // A failure is left in `result` for the caller to check; the records that were taken before it
    // are still returned.
    result = Srv_ReadPageRecords(page, first, count, 0, take, &records, &version, error);
    return records;
  }
  tagTAVCOUNT Count(tagSRVPAGE* page) {
    tagTAVCOUNT count{};
    EXPECT_EQ(Srv_GetCount(page, &count, &version, error), 0) << error;
    return count;
  }

  tagSRVTAV* tav = nullptr;
  STAVID last{};
  std::vector<tagSRVPAGE*> pages;
  std::vector<Event> events;
};

}  // namespace retrieval
