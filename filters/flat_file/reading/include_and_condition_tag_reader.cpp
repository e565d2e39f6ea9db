// The handlers for comments, conditions and codes that include other files.
#include <algorithm>
#include <utility>

#include "filters/flat_file/flat.enu.h"
#include "filters/flat_file/reading/import_filter.h"
#include "platform/path.h"

namespace flat {

void From_TMF31::Comment(CodeWord) {
  Close();
  const std::string text = in_.source->Convert(SkipThrough({"</CM>"}).value_or(U""));
  if (sendsComments_ && !(scope_->openClasses & (kHead | kDefinitions)) && !text.empty())
    SendCode(TF_COMMENT, text.c_str(), text.size());
}

bool From_TMF31::ReadCondition() {
  constexpr double kFormatVersion = 4.0;
  const uint64_t start = in_.Expect(kColon).source->GetOffset();
  if (in_.IsNumberNext()) {
    const double version = in_.ReadNumber();
    if (in_.Accept(kClose)) return version <= kFormatVersion;
    in_.source->Seek(start);
  }
  const std::string name = in_.ReadName();
  Close();
  return flt::FltOptGetSectionInt(Options(), "IF", name, 0) != 0;
}

void From_TMF31::HandleCondition(CodeWord) {
  size_t foundIndex = 0;
  for (bool holds = ReadCondition();
       !holds && SkipThrough({"<EI", "</IF>"}, &foundIndex) && foundIndex == 0;) {
    code_ = "EI";
    try {
      holds = ReadCondition();
    } catch (const BadCode& bad) {
      ReportProblem(bad.messageId);
    }
  }
}

// Skips this branch of a condition and all later ones. If the reader finds the code for a further branch, it
// has just read an earlier branch, whose condition was true.
void From_TMF31::HandleElse(CodeWord) {
  ReadCondition();
  SkipThrough({"</IF>"});
}

void From_TMF31::HandleInclude(CodeWord code) {
  // If a few files include each other repeatedly, the number of files to read can become enormous. So stop at
  // this limit.
  constexpr uint32_t kMaxIncludes = 100000;
  const auto [name, systemName] = in_.Expect(kColon).ReadFileName();
  CloseAndEnterScope();
  const bool isDefinitions = code == "DI"_w;
  const std::string path = FindFile(systemName);
  if (!MayIncludeFile(path)) return;
  if (passesIncludes_) {
    SendCode(isDefinitions ? TF_INCLUDE_DEF : TF_INCLUDE_TMF, name.c_str());
    return;
  }
  const auto isSameFile = [&](const BufferedTextReader* file) {
    return platform::ArePathsEquivalent(path, file->GetPath());
  };
  if (std::ranges::any_of(files_, isSameFile))
    return ReportProblem(msg::kAlreadyIncluded, in_.source->GetOffset(), {name});
  std::string fullPath = path;
  if (isDefinitions) {
    platform::GetFullPath(path, &fullPath);
    if (const auto known = definitionFiles_.find(fullPath); known != definitionFiles_.end()) {
      if (std::exchange(known->second, sourceCount_) == sourceCount_)
        ReportProblem(msg::kAlreadyIncluded, in_.source->GetOffset(), {name});
      return;
    }
  }

  if (++includedFileCount_ > kMaxIncludes) {
    ReportProblem(msg::kTooManyIncludes, in_.source->GetOffset(), {kMaxIncludes});
    flt::Fail(TFERR_FORMAT);
  }
  ReportProgress();  // report progress now, because files without records can take long
  AddIncludedFile(path);
  if (ReadFile(path, isDefinitions ? kTopOfDefinitions : scope_->openClasses) == TFERR_NOT_FOUND)
    return ReportProblem(msg::kCannotInclude, in_.source->GetOffset(), {name});
  if (isDefinitions) definitionFiles_[fullPath] = sourceCount_;
  SetLogSource(Locate(in_.source->GetOffset()));
}

void From_TMF31::HandleVersion(CodeWord) {
  in_.Expect(kColon).ReadName();
  in_.Expect(kComma).ReadName();
  in_.Expect(kComma).ReadNumber();
  Close();
}

void From_TMF31::HandleExtension(CodeWord code) {
  const std::string name = in_.Expect(kColon).ReadName();
  const std::string block = in_.Expect(kComma).ReadBlock();
  Close();
  if (code == "UL"_w) return SendLink(TFX_CUSTOM_LINK, name.c_str(), block.c_str());
  SendCode(TFX_EXTENSION, name.c_str(), block.c_str());
}

void From_TMF31::IgnoreCode(CodeWord) {
  Close();
}

void From_TMF31::HandleObsolete(CodeWord code) {
  if (code != "CL"_w) throw BadCode{msg::kSecurityCode};
  in_.Expect(kColon).ReadName();
  Close();
}

void From_TMF31::HandleUnsupported(CodeWord) {
  throw BadCode{msg::kNotSupported};
}

}  // namespace flat
