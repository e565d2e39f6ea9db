#include "filters/framework/infobase_reader/embedded_object_exporter.h"

#include <utility>

#include "common/byte_reader_and_writer.h"
#include "filters/framework/infobase/embedded_object_copying.h"
#include "filters/framework/infobase/object_and_property_name_constants.h"
#include "filters/framework/infobase/properties_and_name_lists.h"
#include "filters/framework/infobase/strings.enu.h"
#include "platform/code_page.h"
#include "platform/file.h"
#include "platform/ole/ole1_object_conversion.h"
#include "uikit/base/linked_picture_file_search.h"

namespace framework::infobase {
namespace {

// Some bitmaps aren't stored in the infobase. In this case, their object contains two zero bytes and the path
// of the bitmap's file.
constexpr size_t kLinkFlagSize = 2, kLinkedPathSize = 260;

const char* OrNull(const std::optional<std::string>& text) {
  return text ? text->c_str() : nullptr;
}

bool IsSet(const std::optional<std::string>& flag) {
  return flag && !flag->empty() && flag->front() != 0;
}

uint16_t ReadU16At(const std::string& bytes, size_t offset) {
  return common::LoadLittleEndian<uint16_t>(reinterpret_cast<const uint8_t*>(bytes.data()) + offset);
}

bool WantsNoMore(int32_t result) {
  return result == TFERR_NOT_HANDLED || result == TFERR_NO_MORE_OBJECTS || result == TFERR_REFUSED;
}

// Returns 0 if the writer has accepted an object without needing its data. Otherwise, returns the result
// unchanged.
int32_t TreatAcceptanceAsSuccess(int32_t result) {
  return result == TFERR_TAKEN_WITHOUT_DATA ? 0 : result;
}

}  // namespace

// Provides the file through which a writer receives an object's data. The writer can specify this file.
// Otherwise, the data is written to a temporary file, which is deleted together with this `Transfer`.
class EmbeddedObjectExporter::Transfer {
 public:
  Transfer(EmbeddedObjectExporter& owner, FLTOBJECTDEF& block) {
    if (!IsEmpty(block.file)) return;
    temporary_ = owner.MakeTemporaryPath();
    block.file = temporary_.c_str();
    block.flags |= FLTOBJECT_TEMPORARY;
  }
  ~Transfer() {
    if (!temporary_.empty()) platform::DeleteFile(temporary_);
  }
  Transfer(const Transfer&) = delete;
  Transfer& operator=(const Transfer&) = delete;

 private:
  std::string temporary_;
};

EmbeddedObjectExporter::Exported EmbeddedObjectExporter::ExportObject(const tagTAVID& id, const char* name) {
  if (!source_.isVersion31) {
    const ItemName className(Tav_GetObjectClassA, source_.infobase, id);
    if (!className) return {Kind::kNone, source_.host.LogFailure(TFERR_NOT_MADE, msg::kObjectNotFound)};
    if (platform::EqualNoCase(className.Text(), kOleClass))
      return {Kind::kOle, NeedsExport(id) ? ExportOleObject(id, name) : 0};
    if (!platform::EqualNoCase(className.Text(), kHandlerObjectsClass))
      return ExportClassObject(className.Text(), id, name);
  }
  return NeedsExport(id) ? ExportByHandler(id, name) : Exported{GetDefaultKind()};
}

EmbeddedObjectExporter::Exported EmbeddedObjectExporter::ExportDataObject(const tagTAVID& id,
                                                                          const char* name) {
  if (!NeedsExport(id)) return {};
  const Properties properties(source_.infobase, id);
  const std::optional<std::string> file = properties.ReadText(kDataNameProperty);
  const std::optional<std::string> type = properties.ReadText(kDataTypeProperty);
  return {Kind::kNone,
          DefineClassObject(kDataClass, id, name, {.originalFile = OrNull(file), .handler = OrNull(type)})};
}

// Exports an object whose class was defined by the author of the infobase. Such objects are always exported
// when they are first used, because there is no way to list all such classes in advance.
EmbeddedObjectExporter::Exported EmbeddedObjectExporter::ExportClassObject(const char* className,
                                                                           const tagTAVID& id,
                                                                           const char* name) {
  const auto isOneOf = [&](const auto&... classes) {
    return (platform::EqualNoCase(className, classes) || ...);
  };
  if (isOneOf(kNamedPopupClass, kLayoutClass)) return {Kind::kNone, TFERR_NOT_HANDLED};
  int32_t result = 0;
  if (isOneOf(kDataClass)) {
    result = ExportDataObject(id, name).result;
  } else if (!isOneOf(kTemplateClass) && source_.options.sendsDefinitions && exported_.insert(id).second) {
    const std::optional<std::string> originalFile = FindOriginalFile(id);
    result = DefineClassObject(className, id, name, {.originalFile = OrNull(originalFile)});
  }
  return {result == 0 || result == TFERR_NOT_REDEFINED ? Kind::kClassObject : Kind::kNone, result};
}

void EmbeddedObjectExporter::ExportTemplates() {
  ForEachObjectOfClass(kTemplateClass,
                       [&](const tagTAVID& id, const char* name) { return ExportTemplate(id, name); });
}

void EmbeddedObjectExporter::ExportAllObjects() {
  const auto exportObject = [&](const tagTAVID& id, const char* name) {
    return ExportObject(id, name).result;
  };
  ForEachObjectOfClass(
      kDataClass, [&](const tagTAVID& id, const char* name) { return ExportDataObject(id, name).result; });
  ForEachObjectOfClass(kOleClass, exportObject);
  ForEachObjectOfClass(kHandlerObjectsClass, [&](const tagTAVID& id, const char* name) {
    if (!platform::EqualNoCase(GetHandlerName(id), kHypergraphicHandler)) return exportObject(id, name);
    hypergraphics_.emplace_back(id, name);
    return 0;
  });
}

void EmbeddedObjectExporter::ExportHypergraphics() {
  for (const auto& [id, name] : std::exchange(hypergraphics_, {}))
    if (WantsNoMore(ExportObject(id, name.c_str()).result)) break;
  allAreExported_ = true;
}

void EmbeddedObjectExporter::Reset() {
  exported_.clear();
  allAreExported_ = false;
}

std::string EmbeddedObjectExporter::GetHandlerName(const tagTAVID& id) const {
  return Properties(source_.infobase, id).ReadText(kHandlerProperty).value_or("");
}

// Reports whether an object must still be sent, and remembers that it has been sent. So this function returns
// true only once for each object.
bool EmbeddedObjectExporter::NeedsExport(const tagTAVID& id) {
  return source_.options.sendsDefinitions && !allAreExported_ && exported_.insert(id).second;
}

void EmbeddedObjectExporter::ForEachObjectOfClass(
    const char* className, const std::function<int32_t(const tagTAVID&, const char*)>& visit) {
  std::vector<std::string> names;
  source_.HasRead(ListObjects(source_.infobase, className, &names));
  for (const std::string& name : names) {
    tagTAVID id;
    if (const int32_t result = Tav_GetObjectIDA(source_.infobase, className, name.c_str(), &id)) {
      source_.host.LogFailure(result, msg::kObjectNotFound);
    } else if (WantsNoMore(visit(id, name.c_str()))) {
      return;
    }
  }
}

EmbeddedObjectExporter::Exported EmbeddedObjectExporter::ExportByHandler(const tagTAVID& id,
                                                                         const char* name) {
  constexpr Exported kFailed{Kind::kNone, TFERR_NOT_MADE};
  const std::string handlerName = GetHandlerName(id);
  if (handlerName.empty()) {
    source_.host.Log(msg::kNoHandlerProperty, name);
    return kFailed;
  }
  const auto [handler, isMissing] = FindHandler(source_.host, handlerName.c_str());
  if (isMissing) return ExportWithoutHandler(id, name, handlerName);
  if (!handler) return kFailed;
  if (!handler->CanStoreToFile()) {
    source_.host.Log(msg::kHandlerCannotStore, handlerName, name);
    return kFailed;
  }

  const std::optional<std::string> linkedFile = FindLinkedFile(id, handlerName);
  const std::optional<std::string> originalFile = linkedFile ? linkedFile : FindOriginalFile(id);
  const std::string type = originalFile ? "" : FindFileType(id);
  FLTOBJECTDEF block{.flags = linkedFile ? FLTOBJECT_LINKED : 0u,
                     .file = OrNull(linkedFile),
                     .originalFile = OrNull(originalFile),
                     .type = type.empty() ? nullptr : type.c_str(),
                     .handler = handlerName.c_str()};
  Exported exported = OfferObjectToWriter(name, block);
  if (exported.result == 0) {
    SetObjectSize(*handler, id, block);
    const Transfer transfer(*this, block);
    const int32_t failure =
        linkedFile ? 0 : handler->StoreToFile(source_.infobase, id, block.format, block.file);
    if (failure != 0) {
      const std::string reason = handler->GetErrorText();
      const flt::Messages messages(&source_.host.Session());
      if (failure == kObjFileNotWritten) flt::Fail(messages.FailWithReason(TFERR_FILE, reason));
      source_.host.Log(msg::kHandlerError, handlerName, reason);
      // Some handlers don't report that the disk is full. To detect this, write the object's bytes to another
      // file: WriteBytes ends the run if the disk is full.
      const std::string testPath = std::string(block.file) + '~';
      if (WriteBytes(id, testPath) == 0) platform::DeleteFile(testPath);
      return kFailed;
    }
    if (!linkedFile) block.flags |= FLTOBJECT_STORED;
    exported.result = SendDefinition(exported.kind, name, block);
  }
  exported.result = TreatAcceptanceAsSuccess(exported.result);
  if (exported.result == 0 && platform::EqualNoCase(handlerName, kHypergraphicHandler))
    ExportLinkedObjects(*handler, id);
  return exported;
}

// Exports an object whose handler isn't installed. This is only possible for embedded objects in OLE 1
// format, whose bytes can be copied to a file.
EmbeddedObjectExporter::Exported EmbeddedObjectExporter::ExportWithoutHandler(
    const tagTAVID& id, const char* name, const std::string& handlerName) {
  std::string head;
  if (ReadObject(source_.infobase, id, &head, ole::kOle1HeaderSize) != TAV_OK || !ole::IsOle1Header(head)) {
    source_.host.Log(msg::kHandlerNotFound, handlerName, name);
    return {Kind::kNone, TFERR_NOT_MADE};
  }
  FLTOBJECTDEF block{.flags = FLTOBJECT_NO_HANDLER, .handler = handlerName.c_str()};
  const auto [kind, result] = OfferObjectToWriter(name, block);
  if (result != 0) return {kind, TreatAcceptanceAsSuccess(result)};
  // The object's handler is missing. If the writer asks for the size of the object, it needs the object as a
  // picture, which only the handler could create.
  if (block.flags & FLTOBJECT_WANTS_SIZE) {
    source_.host.Log(msg::kHandlerNotFound, handlerName, name);
    return {Kind::kNone, TFERR_NOT_MADE};
  }
  const Transfer transfer(*this, block);
  if (WriteBytes(id, block.file) == 0) return {kind, SendDefinition(kind, name, block)};
  source_.host.Log(msg::kObjectNotExported, handlerName, name);
  return {Kind::kNone, TFERR_NOT_MADE};
}

EmbeddedObjectExporter::Exported EmbeddedObjectExporter::OfferObjectToWriter(const char* name,
                                                                             FLTOBJECTDEF& definition) const {
  Exported offered{Kind::kVersion31, source_.SendCode(TF_OK_31_OBJECT, name, &definition)};
  if (offered.result == TFERR_NOT_HANDLED)
    offered = {Kind::kByHandler, source_.SendCode(TF_OK_BRIXA_OBJECT, name, &definition)};
  if (TreatAcceptanceAsSuccess(offered.result) != 0) offered.kind = Kind::kNone;
  return offered;
}

int32_t EmbeddedObjectExporter::SendDefinition(Kind kind, const char* name,
                                               const FLTOBJECTDEF& definition) const {
  return source_.SendCode(kind == Kind::kVersion31 ? TF_DEFINE_31_OBJECT : TF_DEFINE_BRIXA_OBJECT, name,
                          &definition);
}

void EmbeddedObjectExporter::SetObjectSize(const EmbeddedObjectHandler& handler, const tagTAVID& id,
                                           FLTOBJECTDEF& definition) const {
  const std::optional<std::string> stored = Properties(source_.infobase, id).Read(kSizeProperty);
  if (stored && stored->size() >= sizeof(uint32_t)) {
    definition.width = ReadU16At(*stored, 0);
    definition.height = ReadU16At(*stored, sizeof(uint16_t));
  } else if (definition.flags & FLTOBJECT_WANTS_SIZE) {
    const EmbeddedObjectHandler::Size size =
        handler.GetObjectSize(source_.infobase, id).value_or(EmbeddedObjectHandler::Size());
    definition.width = static_cast<uint32_t>(size.width);
    definition.height = static_cast<uint32_t>(size.height);
  }
}

std::optional<std::string> EmbeddedObjectExporter::FindLinkedFile(const tagTAVID& id,
                                                                  const std::string& handlerName) const {
  std::string head;
  if (!platform::EqualNoCase(handlerName, kBitmapHandler) ||
      ReadObject(source_.infobase, id, &head, kLinkFlagSize + kLinkedPathSize) != TAV_OK ||
      head.size() <= kLinkFlagSize || ReadU16At(head, 0) != 0)
    return std::nullopt;
  return uikit::FindLinkedFile(source_.infobase, head.c_str() + kLinkFlagSize);
}

std::optional<std::string> EmbeddedObjectExporter::FindOriginalFile(const tagTAVID& id) const {
  std::optional<std::string> file = Properties(source_.infobase, id).ReadText(kOriginalFileProperty);
  return file && !flt::IsTempFileObjName(*file) ? file : std::nullopt;
}

// Returns the extension of the file from which the object was created, such as "bmp", but only if this was a
// temporary file. In the name of a temporary file, only the extension has a meaning.
std::string EmbeddedObjectExporter::FindFileType(const tagTAVID& id) const {
  const std::string name = Properties(source_.infobase, id).ReadText(kOriginalFileProperty).value_or("");
  const size_t dot = name.rfind('.');
  return dot != name.npos && flt::IsTempFileObjName(name) ? name.substr(dot + 1) : "";
}

// Exports the objects that a hypergraphic links to. These can be hypergraphics, too, and form a chain of any
// length. To avoid deep recursion, nested calls only add their objects to a list, and the outermost call
// exports them.
void EmbeddedObjectExporter::ExportLinkedObjects(const EmbeddedObjectHandler& handler, const tagTAVID& id) {
  for (const common::LinkData& link : handler.ReadLinks(source_.infobase, id))
    if (link.type == common::LinkType::kObject || link.type == common::LinkType::kData)
      linked_.push_back(link.id);
  if (std::exchange(isFollowingLinks_, true)) return;
  for (size_t i = 0; i < linked_.size(); ++i) {
    const tagTAVID target = linked_[i];
    const ItemName name(Tav_GetObjectNameA, source_.infobase, target);
    const ItemName className(Tav_GetObjectClassA, source_.infobase, target);
    if (!name) {
      source_.host.LogFailure(0, msg::kObjectNotFound);
    } else if (className && platform::EqualNoCase(className.Text(), kDataClass)) {
      ExportDataObject(target, name.Text());
    } else {
      ExportObject(target, name.Text());
    }
  }
  linked_.clear();
  isFollowingLinks_ = false;
}

int32_t EmbeddedObjectExporter::ExportOleObject(const tagTAVID& id, const char* name) {
  const Properties properties(source_.infobase, id);
  const std::optional<std::string> version = properties.Read(kOleVersionProperty);
  if (!version || version->size() < sizeof(uint16_t)) {
    source_.host.Log(msg::kObjectNotExported, kOleClass, name);
    return TFERR_NOT_MADE;
  }
  FLTOBJECTDEF block{.type = "OLE", .version = ReadU16At(*version, 0)};
  if (IsSet(properties.Read(kOleLinkedProperty))) block.flags |= FLTOBJECT_LINKED;
  if (IsSet(properties.Read(kOleIconProperty))) block.flags |= FLTOBJECT_ICONIC;
  if (const int32_t result = source_.SendCode(TF_OK_OLE_OBJECT, name, &block))
    return TreatAcceptanceAsSuccess(result);
  return SendBytes(TF_DEFINE_OLE_OBJECT, name, id, {.className = kOleClass, .name = name}, block);
}

int32_t EmbeddedObjectExporter::DefineClassObject(const char* className, const tagTAVID& id, const char* name,
                                                  FLTOBJECTDEF definition) {
  const FLTOBJECTNAME named{.className = className, .name = name};
  if (const int32_t result = source_.SendCode(TF_OK_CLASS_OBJECT, &named, &definition))
    return TreatAcceptanceAsSuccess(result);
  return SendBytes(TF_DEFINE_CLASS_OBJECT, &named, id, named, definition);
}

int32_t EmbeddedObjectExporter::ExportTemplate(const tagTAVID& id, const char* name) {
  const Properties properties(source_.infobase, id);
  const std::vector<std::string> names = properties.ListNames();
  std::vector<std::string> values(names.size());
  std::vector<FLTOBJECTPROPERTY> list(names.size());
  for (size_t i = 0; i < names.size(); ++i) {
    values[i] = properties.Read(names[i].c_str()).value_or("");
    list[i] = {names[i].c_str(), values[i].data(), static_cast<uint32_t>(values[i].size()),
               i + 1 < list.size() ? &list[i + 1] : nullptr};
  }
  const std::optional<std::string> originalFile = FindOriginalFile(id);
  return DefineClassObject(
      kTemplateClass, id, name,
      {.originalFile = OrNull(originalFile), .properties = list.empty() ? nullptr : list.data()});
}

int32_t EmbeddedObjectExporter::SendBytes(TFCODE code, const void* data, const tagTAVID& id,
                                          const FLTOBJECTNAME& objectName, FLTOBJECTDEF& definition) {
  definition.flags |= FLTOBJECT_STORED;
  const Transfer transfer(*this, definition);
  if (WriteBytes(id, definition.file) == 0) return source_.SendCode(code, data, &definition);
  source_.host.Log(msg::kObjectNotExported, objectName.className, objectName.name);
  return TFERR_NOT_MADE;
}

// Writes the bytes of an object to a file. If the disk is full, the run ends, because an export without its
// objects could otherwise replace a complete one.
int32_t EmbeddedObjectExporter::WriteBytes(const tagTAVID& id, const std::string& path) const {
  const int32_t result = ObjectToFile(source_.host, source_.infobase, id, path.c_str());
  if (result == TFERR_FILE) flt::Fail(result);
  return result;
}

std::string EmbeddedObjectExporter::MakeTemporaryPath() {
  if (const int error = folder_.Create()) {
    const flt::Messages messages(&source_.host.Session());
    flt::Fail(messages.FailWithReason(TFERR_FILE, messages.FileErrorText(error)));
  }
  return folder_.GetPath() + "/TMF" + std::to_string(++lastTempFile_);
}

}  // namespace framework::infobase
