// The test fixture for both readers. It tests the built filter libraries `wd27in` and `wd97in`.
#pragma once

#include <gmock/gmock.h>

#include "filters/kit/file_overwrite_protection.h"
#include "filters/kit/testing/filter_fixture.h"
#include "filters/word/testing/document_builder.h"

namespace word::test {

constexpr Version kVersions[] = {kWord2, kWord6, kWord97};

// Checks that everything that begins in a sequence of codes also ends there.
class CodeBalance {
 public:
  void Count(const flt::Code& code) {
    constexpr std::pair<TFCODE, TFCODE> kPairs[] = {
        {TF_BEGIN_TABLE, TF_END_TABLE},    {TF_POPUP_LINK, TF_START_LINK_TEXT},
        {TF_START_LINK_TEXT, TF_END_LINK}, {TF_JUMP_LINK, TF_END_LINK},
        {TF_WWW_URL_LINK, TF_END_LINK},    {TF_FIELD, TF_END_FIELD},
        {TF_HEADER, TF_END_HEADER},        {TF_FOOTER, TF_END_FOOTER}};
    if (open_.contains(code.code)) isValid_ &= open_[code.code]-- > 0;
    for (const auto& [begin, end] : kPairs) open_[end] += begin == code.code;
    if (code.code == TF_COLBRK || code.code == TF_ROWBRK || code.code == TF_CELLFORMAT)
      isValid_ &= open_[TF_END_TABLE] > 0;
  }
  bool IsBalanced() const {
    return isValid_ && std::ranges::all_of(open_, [](const auto& count) { return count.second == 0; });
  }

 private:
  std::map<TFCODE, int> open_;
  bool isValid_ = true;
};

class ReaderFixture : public flt::FilterFixture {
 protected:
  ReaderFixture() {
    inputName_ = "input.doc";
    HideCodes({TF_PARAFORMAT, TF_CHARFORMAT, TF_CELLFORMAT, TF_DEFINE_LEVEL_STYLE, TF_DEFINE_PARA_STYLE,
               TF_DEFINE_CHAR_STYLE, TF_DEFINE_FIELD, TF_ENDALL_INFO_RES});
  }
  void HideCodes(std::initializer_list<TFCODE> codes) { printer_.hiddenCodes.insert(codes); }
  void ShowCodes(std::initializer_list<TFCODE> codes) {
    for (const TFCODE code : codes) printer_.hiddenCodes.erase(code);
  }

  template <typename Procedure>
  static Procedure FindEntryPoint(Version version, const char* name) {
    static void* const modules[] = {platform::LoadModule(platform::GetBuildPath("bin/wd27in.so")),
                                    platform::LoadModule(platform::GetBuildPath("bin/wd97in.so"))};
    return reinterpret_cast<Procedure>(platform::FindModuleProcedure(modules[version == kWord97], name));
  }

  // Imports a file and returns the codes as text. Checks that the codes are balanced, unless the writer has
  // stopped the import.
  std::string ReadBytes(Version version, std::string_view bytes, const std::string& options = {}) {
    CodeBalance balance;
    bool isStopped = false;
    printer_.getResult = [&](const flt::Code& code) {
      const int32_t answer = getResult_ ? getResult_(code) : 0;
      EXPECT_FALSE(std::exchange(isStopped, answer < 0));
      if (answer == 0) balance.Count(code);
      return answer;
    };
    const flt::FilterStartInfo start = Start("{Options:" + options + "}");
    tagFLTFROMINFO info;
    FindEntryPoint<FLTFROMINITPROC>(version, "FromFltInit_")(FLT_VERSION, &session_, start.options, "Word",
                                                             &info);
    WriteTestFile(inputName_, bytes);
    const int32_t result =
        info.parse(info.instance, inputName_.data(), start.next.procedure, start.next.context);
    info.end(info.instance);
    flt::GetInputAndOutputFiles(&tool_).referencedFiles.LogIncludedFiles(&tool_);
    EXPECT_TRUE(isStopped || balance.IsBalanced());
    return printer_.TakeText() + (result ? " => " + std::to_string(result) : "");
  }

  // Imports a document. Omits the code for the first record, and the code for the empty record at the end of
  // older documents.
  std::string Codes(const DocumentBuilder& document, const std::string& options = {}) {
    constexpr std::string_view kFirst = "RECORD_NEW ", kLast = " RECORD_NEW";
    std::string codes = ReadBytes(document.version, document.BuildFile(), options);
    if (const size_t first = codes.find(kFirst); first != codes.npos) codes.erase(first, kFirst.size());
    if (document.version != kWord97 && codes.ends_with(kLast)) codes.resize(codes.size() - kLast.size());
    return codes;
  }

  std::function<int32_t(const flt::Code&)> getResult_;
};

}  // namespace word::test
