// The part of CrossReferenceCollector that records the names of objects.
#include <filesystem>
#include <utility>

#include "filters/framework/infobase/object_and_property_name_constants.h"
#include "platform/code_page.h"
#include "platform/path.h"
#include "uikit/base/obj.h"
#include "validate/document_scan/cross_reference_collector.h"
#include "validate/validate.enu.h"

namespace validate {
namespace {

using flt::ToStringView;
using namespace framework::infobase;
using platform::EqualNoCase;

constexpr char kListedOleClass[] = "OLE 2";

// The kinds of objects. For each action, such as defining an object, there is one code for each kind. These
// codes are in the same order, for example from TF_DEFINE_BRIXA_OBJECT to TF_DEFINE_CLASS_OBJECT.
enum ObjectKind { kByHandler, kEmbedded, kOlder, kOfClass };

bool IsFamily(TFRC recordClass) {
  return recordClass >= kHandlerObjects && recordClass <= kClassObjects;
}

bool IsMissing(const char* file) {
  std::error_code error;
  return !ToStringView(file).empty() && !std::filesystem::exists(platform::ToNativePath(file), error);
}

}  // namespace

std::optional<int32_t> CrossReferenceCollector::RecordObject(const flt::Code& code) {
  if (code.code >= TF_OK_BRIXA_OBJECT && code.code <= TF_OK_CLASS_OBJECT)
    return DefineObject(code, static_cast<TFCODE>(code.code - TF_OK_BRIXA_OBJECT + TF_DEFINE_BRIXA_OBJECT));
  if (code.code >= TF_DEFINE_BRIXA_OBJECT && code.code <= TF_DEFINE_CLASS_OBJECT)
    return DefineObject(code, code.code);

  if (code.code >= TF_BRIXA_OBJECT && code.code <= TF_CLASS_OBJECT) {
    if ((code.code == TF_31_OBJECT) != data_.rules31) return TFERR_NOT_HANDLED;
    HandleObject(GetObjectName(code, TF_BRIXA_OBJECT), kApplied);
  } else if (code.code == TF_TITLE_PAGE || code.code == TF_WALLPAPER) {
    HandleObject({GetDefaultFamily(), "", code.Name()}, kReferenced);
  } else if (code.code == TF_31_TITLE_PAGE && data_.rules31) {
    HandleObject({kVersion31Objects, "", ToStringView(code.DataAs<FLTOBJECTNAME>()->name)}, kReferenced);
  } else {
    return std::nullopt;
  }
  return 0;
}

CrossReferenceCollector::ObjectName CrossReferenceCollector::GetObjectName(const flt::Code& code,
                                                                           TFCODE firstCode) const {
  const auto kind = static_cast<ObjectKind>(code.code - firstCode);
  if (kind == kEmbedded) return {kOleObjects, kListedOleClass, code.Name()};
  if (flt::GetCodeInfo(code.code).data != flt::ArgumentKind::kObjectName)
    return {GetDefaultFamily(), "", code.Name()};

  const std::string_view className = ToStringView(code.DataAs<FLTOBJECTNAME>()->className),
                         name = ToStringView(code.DataAs<FLTOBJECTNAME>()->name);
  if (kind == kOlder) return {kVersion31Objects, className, name};
  if (EqualNoCase(className, kDataClass)) return {kDataObjects, "", name};
  if (EqualNoCase(className, kTemplateClass)) return {kTemplates, "", name};
  if (EqualNoCase(className, kOleClass)) return {kOleObjects, kListedOleClass, name};
  if (EqualNoCase(className, kHandlerObjectsClass)) return {kHandlerObjects, "", name};
  return {kClassObjects, className, name};
}

// Records an object. Readers may ask whether an object can be stored before they define it
// (TF_OK_BRIXA_OBJECT and similar codes). In this case, the object is recorded at once, and the result tells
// the reader not to export the object's data, which isn't needed here.
int32_t CrossReferenceCollector::DefineObject(const flt::Code& code, TFCODE definition) {
  const bool isQuestion = code.code != definition, isOlder = definition == TF_DEFINE_31_OBJECT;
  if (isOlder != data_.rules31) return isOlder ? TFERR_NOT_HANDLED : TFERR_OK;
  if (!code.data || !code.number) return isOlder ? TFERR_OK : TFERR_NOT_HANDLED;

  const FLTOBJECTDEF& block = *code.NumberAs<const FLTOBJECTDEF>();
  ObjectName object = GetObjectName(code, isQuestion ? TF_OK_BRIXA_OBJECT : TF_DEFINE_BRIXA_OBJECT);
  if (object.family == GetDefaultFamily())
    object.className = ToStringView(block.handler).empty() ? kHandlerObjectsClass : block.handler;

  const std::pair given(definition, std::string(object.name));
  const bool isRepeated = std::exchange(lastQuestion_, std::nullopt) == given && !isQuestion;
  if (isQuestion) lastQuestion_ = given;
  if (isRepeated) return 0;
  if (isQuestion && !data_.isInfobase && !data_.IsDisabled(object.family) && IsMissing(block.file)) {
    messages_.FltLogMessage(msg::kObjectFileNotFound, {block.file, object.name});
  } else {
    HandleObject(object, isQuestion && IsFamily(object.family) ? kDefined | kImplicit : kDefined);
  }
  return isQuestion ? TFERR_TAKEN_WITHOUT_DATA : TFERR_OK;
}

void CrossReferenceCollector::RecordObjectLink(const FLTOBJECTLINK& link) {
  const LinkTarget target(link);
  const std::string_view name = ToStringView(link.object);
  const std::string_view className =
      ToStringView(link.className).empty() ? kHandlerObjectsClass : link.className;
  if (!target.IsInSameInfobase()) {
    if (const auto family = HandleXlink(target, kOtherObjects))
      AddNameAtPosition(name, tree_.StoreObjClass(className, *family), kReferenced);
  } else if (data_.rules31) {
    HandleObject({kVersion31Objects, EqualNoCase(className, kHandlerObjectsClass) ? "" : className, name},
                 kReferenced);
  } else if (EqualNoCase(className, kOleClass)) {
    HandleObject({kOleObjects, kListedOleClass, name}, kReferenced);
  } else {
    // In an infobase, objects with different handlers share a single list of names, so the class isn't needed
    // to find the object.
    HandleObject({kHandlerObjects, "", name}, kReferenced);
  }
}

void CrossReferenceCollector::HandleObject(const ObjectName& object, uint32_t flags) {
  if (data_.IsDisabled(object.family)) return;
  TFRC recordClass = FindRecordClass(object);
  if (!recordClass)
    recordClass = tree_.StoreObjClass(object.className.empty() ? kHandlerObjectsClass : object.className,
                                      object.family);
  if (flags & kDefined)
    AddNameAtPosition(object.name, recordClass, flags);
  else
    UseDefinedName(object.name, recordClass, flags);
}

// Returns the record class for an object. Returns 0 if the object's class hasn't been recorded yet. If no
// class is specified, returns 0 if none of the family's classes contains the object.
TFRC CrossReferenceCollector::FindRecordClass(const ObjectName& object) {
  if (!IsFamily(object.family)) return object.family;
  if (!object.className.empty()) return tree_.RetrieveObjClass(object.className, object.family);
  TFRC found{};
  tree_.ListAll(object.family, [&](const CrossReferenceTable::Entry& objectClass) {
    const TFRC recordClass = ChkLksDataTree::GetObjClass(objectClass.item);
    if (!found && Exists(object.name, recordClass)) found = recordClass;
  });
  return found;
}

}  // namespace validate
