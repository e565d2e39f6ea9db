/*
 * Checks the printed field values against one sample infobase, whose title, record, query and
 * commit are each set up before the field that reports them is read.
 */
#include "controls/document/window/page_number_and_date_fields.h"

#include <gmock/gmock.h>

#include "controls/base/library_startup.h"
#include "controls/document/testing/sample_infobase.h"
#include "platform/desk/desktop.h"
#include "platform/desk/testing/ui_driver.h"
#include "query/conversion/query_translation_dispatcher.h"

namespace document {
namespace {

using testing::HasSubstr;
using testing::StartsWith;

using GeneratedText = desk::test::DeskTest;

TEST_F(GeneratedText, ReturnsPrintedValuesOfFields) {
  ASSERT_EQ(controls::StartLibrary(0x409, {}), 0);
  {
    SampleInfobase sample("B\xC3\xA4ume.tav");
    const std::string title(700, 't');
    // The size passed includes the terminating null.
    RequireSuccess(Tav_WritePropertyA(sample.infobase, nullptr, 0, "TTL", title.c_str(),
                                      static_cast<uint32_t>(title.size() + 1)));
    sample.SetRecords({"cat"});
    sample.RunQuery(query::QueryTranslationDispatcher().Translate("cat or dog").text.c_str());
    const auto text = [&](uint8_t kind) {
      return GetPrintedFieldText(kind, sample.infobase, sample.page, 12);
    };
    EXPECT_EQ(text(1), "12");
    EXPECT_NE(text(2), "");
    EXPECT_EQ(text(4), title);
    // The name went in as UTF-8, with C3 A4 for one letter, and the field returns that letter as
    // the single byte E4.
    EXPECT_THAT(text(5), HasSubstr("B\xE4ume.tav"));
    EXPECT_EQ(text(6), "");
    RequireSuccess(Tav_CommitA(sample.infobase, nullptr, nullptr));
    EXPECT_THAT(text(7), StartsWith(desk::Desk_FormatShortDate(std::time(nullptr)) + ' '));
    EXPECT_EQ(text(8), "cat or dog");
    EXPECT_EQ(GetPrintedFieldText(8, nullptr, nullptr, 1), "");
  }
  // The sample's block has ended, so its destructor ran while the library was still started.
  controls::StopLibrary();
}

}  // namespace
}  // namespace document
