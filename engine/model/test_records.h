// A fixture for tests that write records through the entry points.
#pragma once

#include <string>
#include <vector>

#include "engine/model/record_text_loading.h"
#include "engine/model/records.h"
#include "engine/model/session.h"
#include "engine/model/test_definitions.h"
#include "engine/storage/database_items/item_iterator.h"

namespace engine {

class RecordsTest : public ModelTest {
 protected:
  // Returns the ID of the new record. If an error occurs, returns zero, and `result` and `error` are set.
  STAVID Write(tagSRVTAV* tav, const STAVID& after, const std::string& text, const STAVID& level = {}) {
    // `record` has no initial value, so it may be used only after a result of zero.
    tagSRVRECORD* record;
    result = Srv_CreateRecord(tav, nullptr, &after, nullptr, nullptr, &record, &version, error);
    return result == 0 ? WriteAndClose(record, text, level) : STAVID{};
  }
  // Works like `Write`, but opens the existing record `id` instead of creating one. If `level` is
  // omitted, a zero ID is passed when the record is closed.
  STAVID Rewrite(tagSRVTAV* tav, const STAVID& id, const std::string& text, const STAVID& level = {}) {
    tagSRVRECORD* record;
    result = Srv_OpenRecord(tav, nullptr, &id, &record, &version, error);
    return result == 0 ? WriteAndClose(record, text, level) : STAVID{};
  }
  // A failed write is reported as a test failure, but the record is still closed. `result`
  // therefore describes the closing, not the writing.
  STAVID WriteAndClose(tagSRVRECORD* record, const std::string& text, const STAVID& level = {}) {
    STAVID id{};
    EXPECT_EQ(Srv_WriteRecord(record, text.data(), static_cast<uint32_t>(text.size()), &version, error), 0);
    result = Srv_CloseRecord(record, &level, &id, 1, error);
    return id;
  }
  STAVID AddLevel(tagSRVTAV* tav, const std::string& name,
                  const std::string& nextLevelName = "Normal Level") {
    const Format format;
    STAVID id{};
    uint32_t depth;
    result = Srv_AddLevel(tav, name.c_str(), nextLevelName.c_str(), &format.style, &format.para,
                          &format.character, nullptr, &id, &depth, &version, error);
    // This check doesn't end the test, so callers still get an ID after a failure.
    EXPECT_EQ(result, 0) << error;
    return id;
  }
  // Returns an empty string if the infobase has no errors.
  std::string Confirm(tagSRVTAV* tav) {
    // Unlike `Write` and `Destroy`, this leaves `result` unchanged, so a test can still examine
    // the code of an earlier call.
    return Srv_Confirm(tav, 0, nullptr, nullptr, &version, error) == 0 ? "" : error;
  }
  void Destroy(tagSRVTAV* tav, const STAVID& id) {
    result = Srv_DestroyRecord(tav, nullptr, &id, &version, error);
  }

  // Reads the records directly from the working transaction instead of using the exported
  // functions. The texts are copied by length, so control bytes such as the 7 around headings are
  // kept.
  static std::vector<std::string> GetTexts(tagSRVTAV* tav) {
    std::vector<std::string> texts;
    CInfobase& infobase = *tav->infobase;
    for (const auto& record : storage::AllItems<storage::CBRecord>(infobase.GetWorkingTransaction(), 1)) {
      const std::vector<uint8_t> text = LoadText(infobase, record);
      texts.emplace_back(text.begin(), text.end());
    }
    return texts;
  }
  // The position is of the type that `GetHeadingsBelow` and `GetNormalizedHeading` take.
  static storage::CTumbler GetPosition(tagSRVTAV* tav, const STAVID& id) {
    return GetRecord(*tav->infobase, id).position;
  }
};

}  // namespace engine
