// The format of VDB.VWD. Numbers have 32 bits, and strings are null-terminated. Names in quotes are options.
// Unused fields contain zeros.
//
//   offset  size  content
//        0     4  version
//        4   672  168 counters, beginning with that of code 1000
//      676     4  unused
//      680    32  a byte for each record class: 1 if it is turned off
//      712     4  "SyntaxOnly"
//      716     8  unused
//      724     8  "TAV", "Rules31"
//      732     4  flags from LinkOption
//      736    12  unused
//      748     8  whether names in the source are checked, whether links into other infobases are checked
//      756    16  "DoCounts", "Stop", "ReportRecNum", "RptErrLev"
//      772     4  type of the step
//      776   128  title
//      904   128  unused
//     1032    16  file extension of the to-fix list
//     1048   750  path of the to-fix list, path of the infobase, "VDBDLL" (250 bytes each)
//     1798     2  unused
//     1800    20  actions for the 5 rows of TfScriptDisable
//     1820   308  actions for the 77 rows of TfScriptMain
#include "validate/base/whole_data.h"

#include <algorithm>

namespace validate {
namespace {

constexpr uint32_t kFirstCounter = 1000;
constexpr size_t kWord = 4, kTitleSize = 128, kExtensionSize = 16, kPathSize = 250;

// Describes all fields in their order. Used for both reading and writing.
void VisitFields(auto& file, auto& data) {
  for (auto& counter : data.counters) file.Number(counter);
  file.Zeros(kWord);
  for (auto& isDisabled : data.disabled) file.Byte(isDisabled);
  file.Number(data.syntaxOnly);
  file.Zeros(2 * kWord);
  file.Number(data.isInfobase);
  file.Number(data.rules31);
  file.Number(data.linkOptions);
  file.Zeros(3 * kWord);
  for (auto* flag : {&data.checksInternal, &data.checksExternal, &data.doCounts, &data.stopsOnErrors,
                     &data.reportsRecords})
    file.Number(*flag);
  file.Number(data.reportLevel);
  file.Number(data.stepType);
  file.Text(data.title, kTitleSize);
  file.Zeros(kTitleSize);
  file.Text(data.toFixExtension, kExtensionSize);
  for (auto* path : {&data.toFixPath, &data.infobasePath, &data.library}) file.Text(*path, kPathSize);
  file.Zeros(2);
  for (auto& action : data.disableActions) file.Number(action);
  for (auto& action : data.mainActions) file.Number(action);
}

struct FieldReader {
  template <typename T>
  void Number(T& value) {
    value = static_cast<T>(in.ReadU32());
  }
  void Byte(bool& value) { value = in.ReadU8(); }
  void Zeros(size_t count) { in.Skip(count); }
  void Text(std::string& text, size_t size) {
    const common::Bytes field = in.ReadBytes(size);
    text.assign(field.begin(), std::ranges::find(field, 0));
    isSound &= text.size() < size;
  }

  common::ByteReader in;
  bool isSound = true;
};

struct FieldWriter {
  void Number(auto value) { out.WriteU32(static_cast<uint32_t>(value)); }
  void Byte(bool value) { out.WriteU8(value); }
  void Zeros(size_t count) { out.AppendZeros(count); }
  void Text(std::string_view text, size_t size) {
    text = text.substr(0, size - 1);
    out.Append(text);
    out.AppendZeros(size - text.size());
  }

  common::ByteWriter out;
};

}  // namespace

std::optional<WholeData> WholeData::FromBytes(common::Bytes bytes) {
  if (bytes.size() != kSize) return std::nullopt;
  WholeData data;
  FieldReader file{common::ByteReader(bytes.subspan(kWord))};
  VisitFields(file, data);
  const bool isSound = file.isSound && AreValidActions(TfScriptDisable, data.disableActions) &&
                       AreValidActions(TfScriptMain, data.mainActions);
  return isSound ? std::optional(std::move(data)) : std::nullopt;
}

std::vector<uint8_t> WholeData::ToBytes() const {
  FieldWriter file;
  file.Number(kVersion);
  VisitFields(file, *this);
  return file.out.TakeBytes();
}

void WholeData::IncTfCodeCount(uint32_t code, uint32_t count) {
  if (code - kFirstCounter < counters.size()) counters[code - kFirstCounter] += count;
}

uint32_t WholeData::GetTfCodeCount(uint32_t code) const {
  return code - kFirstCounter < counters.size() ? counters[code - kFirstCounter] : 0;
}

void WholeData::SetErrCount(TFSC part, FLTLOGTYPE type, uint32_t count) {
  counters.at(part - kFirstCounter + type - 1) = count;
}

}  // namespace validate
