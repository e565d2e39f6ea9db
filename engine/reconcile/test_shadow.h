// For tests: a published infobase and a reader's shadow of it.
#pragma once

#include <sstream>

#include "common/record_text_parser.h"
#include "engine/index/index_update.h"
#include "engine/maintenance/infobase_optimization.h"
#include "engine/model/test_records.h"
#include "engine/retrieval/permitted_records_query.h"
#include "engine/storage/database_items/changed_record_sets.h"

namespace engine {

using Words = std::vector<std::string>;

constexpr uint32_t kAllVersions = 7;

class ShadowTest : public RecordsTest {
 protected:
  // Registers the index, maintenance and query services before the master is created, so that
  // later calls find them. `shadow` stays null here. A test gets one from `PublishEdition` or, if
  // the file already exists, from `OpenShadow`.
  void SetUp() override {
    RecordsTest::SetUp();
    GetServiceRegistry().index = &GetIndexService();
    GetServiceRegistry().maintenance = &GetMaintenanceService();
    GetServiceRegistry().queries = &retrieval::GetQueryService();
    const auto options = CreateOptions(TAVCREATE_HEADINGS, 2);
    master = Create("Law.tav", &options);
    ASSERT_EQ(result, 0) << error;
  }

  void OpenShadow() {
    shadow = Open("Notes.tav", 2);
    ASSERT_EQ(result, 0) << error;
  }
  // Publishes a new edition of the master, and opens the shadow with it. The first call creates the shadow.
  void PublishEdition() {
    // The master is committed first, so that the shadow is created or reopened against the new
    // edition.
    Commit(master);
    if (shadow) {
      // The shadow's own changes are committed before it is closed, and `OpenShadow` then replaces
      // the pointer. Pointers to the old shadow that a test has kept are invalid after this.
      Commit(shadow);
      Srv_CloseInfobase(shadow);
    } else {
      const auto options = CreateOptions(TAVCREATE_SHADOW, 2);
      // The new shadow is closed at once, so that the first edition also goes through
      // `OpenShadow`, like later ones.
      Srv_CloseInfobase(CreateSaved("Notes.tav", &options, master));
    }
    OpenShadow();
  }
  // Replaces the master with an optimized copy, in which the records have the positions 1, 2, 3 and so on.
  void Optimize() {
    tagTAVOPTIMIZEOPTIONSA options{};
    options.flags = TAVOPTIMIZE_RENUMBER;
    ASSERT_EQ(Srv_Optimize(master, "New.tav", &options, nullptr, nullptr, &version, error), 0) << error;
    // The master must be closed before the rename puts the optimized file in its place. `master`
    // points to a new object afterwards.
    Srv_CloseInfobase(master);
    std::filesystem::rename("New.tav", "Law.tav");
    master = Open("Law.tav", 2);
    ASSERT_EQ(result, 0) << error;
  }
  // Only stores the result and doesn't assert it, so that tests can also expect an error. Callers
  // must check `result` themselves.
  void Reconcile(uint32_t kind = 1, uint32_t options = kAllVersions) {
    result = Srv_ReconcileShadow(shadow, kind, options, nullptr, nullptr, &version, error);
  }
  // If the record can't be created, returns an empty ID and leaves the error code in `result`.
  STAVID WriteWithId(const STAVID& id, tagSRVTAV* tav, const STAVID& after, const std::string& text,
                     const STAVID& level = {}) {
    tagSRVRECORD* record;
    result = Srv_CreateRecord(tav, nullptr, &after, &id, nullptr, &record, &version, error);
    return result == 0 ? WriteAndClose(record, text, level) : STAVID{};
  }

  // Returns the words of a record without any codes.
  static Words GetWords(CInfobase& infobase, const storage::CBRecord& record) {
    std::string text;
    // The lambda captures nothing, because it has to convert to a plain function pointer. The
    // string travels through `context` instead.
    const TXRPROC take = [](void* context, uint32_t token, uintptr_t a, uintptr_t b) {
      auto& text = *static_cast<std::string*>(context);
      if (token == TXR_TEXT)
        text.append(reinterpret_cast<const char*>(a), b);
      else if (token == TXR_END_PARA)
        text += ' ';
      return 1;
    };
    common::CReadSIF(take, &text, LoadText(infobase, record));
    // Reading with `>>` splits at any white space, so the space added after each paragraph only
    // separates words: the paragraphs "one" and "two" give two words, not "onetwo", and empty
    // paragraphs give none.
    std::istringstream in(text);
    return {std::istream_iterator<std::string>(in), {}};
  }
  static std::vector<STAVID> GetIds(tagSRVTAV* tav, const storage::Set& records) {
    // IDs are compared instead of positions, because `Optimize` renumbers the records.
    std::vector<STAVID> ids;
    for (uint32_t i = 0; i < records.GetCount(); ++i)
      ids.push_back(GetRecord(*tav->infobase, records.At(i)).id);
    return ids;
  }
  static std::vector<STAVID> GetIdsToReconcile(tagSRVTAV* tav) {
    return GetIds(tav, storage::GetLogicalReconcileNeededSet(tav->infobase->GetWorkingTransaction()));
  }
  static std::vector<STAVID> GetReconciledIds(tagSRVTAV* tav) {
    return GetIds(tav, storage::GetLogicalReconciledSet(tav->infobase->GetWorkingTransaction()));
  }

  // `PublishEdition` takes a null `shadow` to mean that the shadow has yet to be created.
  tagSRVTAV *master = nullptr, *shadow = nullptr;
};

}  // namespace engine
