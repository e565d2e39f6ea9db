// The codes that steer the reading: comments, conditions and includes.
#include <algorithm>
#include <utility>

#include "filters/flat/flat.enu.h"
#include "filters/flat/reading/reader.h"
#include "platform/path.h"

namespace flat {

// The text is searched only after the code itself is closed. A comment without an end yields an
// empty text and is not sent, nor is one in the head or among definitions.
void From_TMF31::Comment(Word) {
  Close();
  const std::string text(SkipThrough({"</CM>"}).value_or(""));
  if (sendsComments_ && !(level_->open & (kHead | kDefinitions)) && !text.empty())
    SendCode(TF_COMMENT, text.c_str(), text.size());
}

// A number that the closing bracket follows is a version, which holds up to 4.0. Anything else is
// read again from the start as a name, so names can begin with a digit; such a name holds when its
// option is not 0.
bool From_TMF31::ReadCondition() {
  constexpr double kFormatVersion = 4.0;
  const uint64_t start = in_.Expect(kColon).source->Tell();
  if (in_.IsNumberNext()) {
    const double version = in_.Number();
    if (in_.Take(kClose)) return version <= kFormatVersion;
    in_.source->Seek(start);
  }
  const std::string name = in_.Name();
  Close();
  return flt::FltOptGetSectionInt(Options(), "IF", name, 0) != 0;
}

// Goes from branch to branch until one holds, and reading continues inside it. If none does, it
// ends behind </IF>.
void From_TMF31::Condition(Word) {
  size_t which = 0;
  for (bool holds = ReadCondition(); !holds && SkipThrough({"<EI", "</IF>"}, &which) && which == 0;) {
    // The branch is read here and not as a code of its own, so reports need its word.
    code_ = "EI";
    try {
      // If this throws, holds is still false, so a faulty branch is reported and passed over like
      // one that does not hold.
      holds = ReadCondition();
    } catch (const BadCode& bad) {
      Report(bad.message);
    }
  }
}

// The branch before it has been read.
void From_TMF31::OtherBranch(Word) {
  // Only moves past the parameters; the answer does not matter, because an earlier branch was
  // taken.
  ReadCondition();
  SkipThrough({"</IF>"});
}

void From_TMF31::Include(Word code) {
  constexpr uint32_t kMostIncludes = 100000;  // a few files that include each other can ask for any number
  const auto [name, written] = in_.Expect(kColon).File();
  CloseAndNest();
  const bool isDefinitions = code == "DI"_w;
  const std::string path = FindFile(written);
  if (!MayTake(path)) return;
  // The code is passed on in place of the file's content.
  if (passesIncludes_) {
    SendCode(isDefinitions ? TF_INCLUDE_DEF : TF_INCLUDE_TMF, name.c_str());
    return;
  }
  // A file that is still being read must not be included again, or it would include itself without
  // end.
  const auto isIt = [&](const Source* file) { return platform::ArePathsEquivalent(path, file->GetPath()); };
  if (std::ranges::any_of(files_, isIt)) return Report(msg::kAlreadyIncluded, in_.source->Tell(), {name});
  std::string fullPath = path;
  if (isDefinitions) {
    platform::GetFullPath(path, &fullPath);
    if (const auto known = definitionFiles_.find(fullPath); known != definitionFiles_.end()) {
      // Definitions read before are not read twice. The first time that a later parse meets them,
      // this passes in silence and marks them for that parse; a repetition within the same parse
      // is reported.
      if (std::exchange(known->second, parsed_) == parsed_)
        Report(msg::kAlreadyIncluded, in_.source->Tell(), {name});
      return;
    }
  }

  if (++included_ > kMostIncludes) {
    Report(msg::kTooManyIncludes, in_.source->Tell(), {kMostIncludes});
    flt::Fail(TFERR_FORMAT);
  }
  SendProgress();  // files without records may go on for long
  NoteTaken(path);
  // Definitions start at their own level, while other files go on in the one that is open.
  if (ReadFile(path, isDefinitions ? kTopOfDefinitions : level_->open) == TFERR_NOT_FOUND)
    return Report(msg::kCannotInclude, in_.source->Tell(), {name});
  // Entered only after reading, so a file that was not found can be tried again.
  if (isDefinitions) definitionFiles_[fullPath] = parsed_;
  LogSource(Locate(in_.source->Tell()));
}

// Checks that the parameters are there and drops them.
void From_TMF31::Version(Word) {
  in_.Expect(kColon).Name();
  in_.Expect(kComma).Name();
  in_.Expect(kComma).Number();
  Close();
}

// Both codes have a name and a block that is handed on unread; only UL becomes a link around text.
void From_TMF31::Extension(Word code) {
  const std::string name = in_.Expect(kColon).Name();
  const std::string block = in_.Expect(kComma).Block();
  Close();
  if (code == "UL"_w) return SendLink(TFX_CUSTOM_LINK, name.c_str(), block.c_str());
  SendCode(TFX_EXTENSION, name.c_str(), block.c_str());
}

void From_TMF31::Nothing(Word) {
  Close();
}

void From_TMF31::Obsolete(Word code) {
  // Only CL is passed over quietly; the other codes that come here are reported.
  if (code != "CL"_w) throw BadCode{msg::kSecurityCode};
  in_.Expect(kColon).Name();
  Close();
}

void From_TMF31::Unsupported(Word) {
  throw BadCode{msg::kNotSupported};
}

}  // namespace flat
