// VDB.VWD. Numbers have 32 bits, texts end with a zero.
//
//      0  version                       756  "DoCounts", "Stop", "ReportRecNum", "RptErrLev"
//      4  168 counters, from code 1000  772  type of the step
//    676  0                             776  title (128), 128 zeros
//    680  32 bytes: class disabled     1032  extension of the to-fix list (16)
//    712  "SyntaxOnly", 0, 0           1048  its path, the infobase's path, "VDBDLL" (250 each), 2 zeros
//    724  "TAV", "Rules31"             1800  5 actions of the disable script
//    732  link options, 0, 0, 0        1820  77 actions of the main script
//    748  internal, external checking
#include "validate/base/whole_data.h"

#include <algorithm>

namespace validate {
namespace {

constexpr uint32_t kFirstCounter = 1000;
constexpr size_t kWord = 4, kTitleSize = 128, kExtensionSize = 16, kPathSize = 250;

// The one description of the fields, for reading and for writing.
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
