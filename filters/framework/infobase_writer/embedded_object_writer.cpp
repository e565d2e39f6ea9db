/*
 * Imports objects from files into the infobase, through a handler that converts the file or as a
 * plain copy of its bytes. Handler objects go through DefineWithHandler and Load; OLE and class
 * objects go through StoreFileAsObject. Both paths end in CreateOrReplaceObject, which chooses a
 * free name or puts the new content into the existing object. When an object gets another name,
 * `renamed_` records it, and LookUpObject reads that map first, so later definitions and links
 * under the old name lead to the new object. ResolveHypergraphicLinks works on the IDs collected
 * by DefineHandlerObject, so it has to run after the definitions.
 */
#include "filters/framework/infobase_writer/embedded_object_writer.h"

#include <functional>

#include "filters/framework/infobase/adding_items_with_unique_names.h"
#include "filters/framework/infobase/embedded_object_copying.h"
#include "filters/framework/infobase/object_and_property_name_constants.h"
#include "filters/framework/infobase/properties_and_name_lists.h"
#include "filters/framework/infobase/strings.enu.h"
#include "filters/framework/pipeline/picture_link_renaming.h"
#include "filters/kit/file_and_path_utilities.h"
#include "platform/code_page.h"
#include "platform/ole/ole1_object_conversion.h"
#include "platform/path.h"
#include "uikit/base/obj.h"

namespace framework::infobase {
namespace {

// Returns the file extension that describes the type of an object, but only if its original file isn't known.
// Otherwise, returns an empty string.
std::string GetFileExtension(const FLTOBJECTDEF& block) {
  if (!IsEmpty(block.originalFile)) return {};
  if (!IsEmpty(block.type)) return block.type;
  const std::string name = platform::GetFileName(NullToEmpty(block.file));
  const size_t dot = name.rfind('.');
  // The extension is the text after the last dot, so "a.b.bmp" gives "bmp". A name without a dot,
  // or one that IsTempFileObjName doesn't accept, gives an empty string.
  return dot != name.npos && flt::IsTempFileObjName(name) ? name.substr(dot + 1) : "";
}

bool IsMacintoshPicture(const FLTOBJECTDEF& block) {
  // If the name has no dot, `rfind` returns `npos`, and adding 1 wraps to 0. The whole name is
  // then compared, so a file called just "pict" also counts.
  const std::string name = platform::GetFileName(NullToEmpty(block.file)),
                    type = IsEmpty(block.type) ? name.substr(name.rfind('.') + 1) : block.type;
  return platform::EqualNoCase(type, "pct") || platform::EqualNoCase(type, "pict");
}

}  // namespace

// Chooses between keeping the existing object, reloading only its links and loading the file. The
// early returns with 0 leave the name leading to the existing object, and skip the bookkeeping at
// the end because nothing was stored.
int32_t EmbeddedObjectWriter::DefineHandlerObject(const char* name, const FLTOBJECTDEF& definition) {
  const bool isHypergraphic = platform::EqualNoCase(NullToEmpty(definition.handler), kHypergraphicHandler);
  // The link targets are changed in the file itself, before the comparison and the loading below,
  // so that both see the names that the target objects have in this infobase. Without renamed
  // objects, no link would change, so the file isn't touched.
  if (isHypergraphic && (definition.flags & FLTOBJECT_STORED) && !renamed_.empty() &&
      !RenameAreaTargetsInFile(definition.file, std::bind_front(&EmbeddedObjectWriter::FindStoredName, this)))
    return TFERR_FILE;
  const std::optional<tagTAVID> existing = LookUpObject(kHandlerObjectsClass, name);
  if (existing && definition.mode != FLTDEF_REPLACE) {
    if ((definition.flags & FLTOBJECT_LINKS_ONLY) || HasSameContent(*existing, name, definition)) return 0;
    // A different object from an infobase passes this check. It reaches CreateOrReplaceObject,
    // which finds a free name for it.
    if (!(definition.flags & FLTOBJECT_STORED)) {
      LogIgnoredPicture(name, definition);
      return 0;
    }
  }
  // Because of the returns above, this is only true for FLTDEF_REPLACE. If the object doesn't
  // exist yet, there is no image to keep, so the file is loaded as usual.
  const bool keepsImage = existing && (definition.flags & FLTOBJECT_LINKS_ONLY);
  const int32_t result =
      keepsImage ? ReloadLinks(*existing, definition) : DefineWithHandler(name, definition);
  // LogIgnoredPicture uses this path to name the file from which the existing picture came.
  if (result == 0 && !(definition.flags & FLTOBJECT_STORED))
    pictureFiles_[platform::ToLower(NullToEmpty(name))] = NullToEmpty(definition.file);
  // The condition adds 0 or 1. Pictures that failed or were already there aren't counted.
  macintoshPictures_ += result == 0 && IsMacintoshPicture(definition);
  // The ID is looked up again because the object may have been stored with another name.
  // LookUpObject takes renaming into account.
  if (result == 0 && isHypergraphic)
    if (const std::optional<tagTAVID> id = LookUpObject(kHandlerObjectsClass, name))
      hypergraphics_.push_back(*id);
  return result;
}

// Reports whether a file has the same content as an existing object. If the bytes are different, loads the
// file as a temporary object for the comparison, because handlers may store a file in a different form.
bool EmbeddedObjectWriter::HasSameContent(const tagTAVID& existingId, const char* name,
                                          FLTOBJECTDEF definition) {
  // Comparing the bytes is the cheap case and creates nothing. Only if it fails is the file
  // converted under an unused name.
  if (HasFileContent(infobase_, existingId, definition.file)) return true;
  // A file that can't be read counts as different, without an attempt to load it.
  if (!flt::ReadFileStart(NullToEmpty(definition.file), 0)) return false;
  const EmbeddedObjectHandler* const handler = FindHandler(host_, definition.handler).handler;
  const std::string temporaryName = FindUnusedName(kHandlerObjectsClass);
  tagTAVID id;
  // `definition` is a copy, so clearing the ID that would be passed to the handler doesn't affect
  // the caller.
  definition.id = nullptr;
  // Load gets the real name for its messages and the temporary name for the object. If loading
  // fails, the contents count as different.
  if (!handler || Load(*handler, name, temporaryName.c_str(), definition, &id) != 0) return false;
  std::string own, other;
  // The links are compared too, because two hypergraphics can have the same image but different
  // links.
  const bool isSame = ReadObject(infobase_, existingId, &own) == TAV_OK &&
                      ReadObject(infobase_, id, &other) == TAV_OK && own == other &&
                      handler->ReadLinks(infobase_, existingId) == handler->ReadLinks(infobase_, id);
  // The temporary object is deleted whether or not the contents match.
  Tav_DestroyObjectA(infobase_, kHandlerObjectsClass, temporaryName.c_str());
  return isSame;
}

// Reports that a picture isn't stored, because the infobase contains a different one with the same name.
void EmbeddedObjectWriter::LogIgnoredPicture(const char* name, const FLTOBJECTDEF& definition) const {
  const auto first = pictureFiles_.find(platform::ToLower(name));
  const bool exists = flt::ReadFileStart(NullToEmpty(definition.file), 0).has_value();
  // The message that names both files needs a first file from this import and a second file that
  // can be read. For example, if "logo" came from a.bmp and is now defined from b.bmp, both paths
  // are logged. If "logo" was in the infobase before the import, or the mode is FLTDEF_KEEP, only
  // the general message is logged.
  if (first == pictureFiles_.end() || definition.mode == FLTDEF_KEEP || !exists)
    host_.Log(msg::kNotRedefined, kHandlerObjectsClass, name);
  else
    host_.Log(msg::kPicturesWithSameName, name, first->second, definition.file);
}

int32_t EmbeddedObjectWriter::DefineWithHandler(const char* name, const FLTOBJECTDEF& definition) {
  const FoundHandler found = FindHandler(host_, definition.handler);
  // A missing handler leads to the OLE fallback. If the handler is null for another reason, the
  // definition fails instead.
  if (found.isMissing) return DefineWithoutHandler(name, definition);
  if (!found.handler) return TFERR_NOT_MADE;
  return CreateOrReplaceObject(
      kHandlerObjectsClass, name, definition.mode,
      [&](const tagTAVID& existing) { return HasSameContent(existing, name, definition); },
      [&](const char* storedName, tagTAVID* id) {
        // `storedName` can differ from `name`: it may have a number added or be a temporary name.
        // Messages still use the name from the source.
        return Load(*found.handler, name, storedName, definition, id);
      });
}

void EmbeddedObjectWriter::ResolveHypergraphicLinks() {
  // Avoids looking for the handler if the import has stored no hypergraphics.
  if (hypergraphics_.empty()) return;
  const EmbeddedObjectHandler* handler = FindHandler(host_, kHypergraphicHandler).handler;
  for (const tagTAVID& id : hypergraphics_)
    if (handler) handler->ResolveLinkTargets(infobase_, id);
}

void EmbeddedObjectWriter::LogUnsupportedPictures() const {
  if (macintoshPictures_) host_.Log(msg::kMacintoshPictures, macintoshPictures_);
}

int32_t EmbeddedObjectWriter::DefineOleObject(const char* name, const FLTOBJECTDEF& definition) {
  // Here the file contains only the object's data, so no bytes are skipped and the version comes
  // from the definition. DefineWithoutHandler reads both from the file's header instead.
  return StoreOleObject(name, definition, definition.version, 0);
}

int32_t EmbeddedObjectWriter::DefineClassObject(const char* className, const char* name,
                                                const FLTOBJECTDEF& definition) {
  return StoreFileAsObject(className, name, definition, 0, [&](const tagTAVID& id) -> int32_t {
    // Only objects of the data class get a name and type. Objects of other classes are stored
    // without additional properties.
    if (!platform::EqualNoCase(className, kDataClass)) return TAV_OK;
    const Properties properties(infobase_, id);
    // The original file is preferred because `definition.file` may only be a temporary copy.
    const char* const file = IsEmpty(definition.originalFile) ? definition.file : definition.originalFile;
    // An error returned from here makes StoreFileAsObject delete the new object, so an object
    // without its name or type doesn't remain.
    const int32_t result = properties.WriteText(kDataNameProperty, platform::GetFileName(NullToEmpty(file)));
    return result != TAV_OK ? result
                            : properties.WriteText(kDataTypeProperty, NullToEmpty(definition.handler));
  });
}

std::optional<tagTAVID> EmbeddedObjectWriter::Find(const char* className, const char* name) const {
  const std::optional<tagTAVID> id = LookUpObject(className, name);
  if (!id) host_.Log(msg::kObjectNotDefined, className, name);
  return id;
}

std::optional<tagTAVID> EmbeddedObjectWriter::FindPlacedObject(const char* className, const char* name) {
  // The OLE class is searched only if DefineWithoutHandler has run in this import, and only if no
  // handler object has this name. A handler object therefore takes precedence. If both searches
  // fail, Find logs the error for the requested class.
  if (hasStoredAsOle_ && platform::EqualNoCase(className, kHandlerObjectsClass) &&
      !LookUpObject(className, name)) {
    if (const std::optional<tagTAVID> id = LookUpObject(kOleClass, name)) return id;
  }
  return Find(className, name);
}

std::optional<tagTAVID> EmbeddedObjectWriter::LookUpObject(const char* className, const char* name) const {
  // The renamed object comes first, even if the infobase also contains an object with exactly this
  // name. Otherwise, text from the source would get the other object with the same name.
  if (const std::optional<tagTAVID> renamed = FindRenamedObject(className, name)) return renamed;
  tagTAVID id;
  return Tav_GetObjectIDA(infobase_, className, NullToEmpty(name), &id) == TAV_OK ? std::optional(id)
                                                                                  : std::nullopt;
}

void EmbeddedObjectWriter::SetRenamedObject(const char* className, const char* name, const tagTAVID& id) {
  // Lowercase keys make the lookup ignore case. A later entry for the same class and name replaces
  // the earlier one, so the name leads to the object stored last.
  renamed_[{platform::ToLower(className), platform::ToLower(NullToEmpty(name))}] = id;
}

std::optional<tagTAVID> EmbeddedObjectWriter::FindRenamedObject(const char* className,
                                                                const char* name) const {
  if (renamed_.empty()) return std::nullopt;
  const auto found = renamed_.find({platform::ToLower(className), platform::ToLower(NullToEmpty(name))});
  return found == renamed_.end() ? std::nullopt : std::optional(found->second);
}

// Returns the current name of the object to which a link in a hypergraphic leads. These links contain the
// name that the object had in the infobase from which it comes.
std::string EmbeddedObjectWriter::FindStoredName(std::string_view linkType, const std::string& name) const {
  // Links of type "Object" lead to handler objects. Any other link type is used as the class name
  // itself.
  const std::string className(linkType == "Object" ? kHandlerObjectsClass : linkType);
  const std::optional<tagTAVID> id = FindRenamedObject(className.c_str(), name.c_str());
  char storedName[TAV_PATH_SIZE];
  // If the target wasn't renamed, or its current name can't be read, the link keeps its name.
  return id && Tav_GetObjectNameA(infobase_, &*id, storedName) == TAV_OK ? storedName : name;
}

std::string EmbeddedObjectWriter::FindUnusedName(const char* className) const {
  // Tries "~", then "~1", "~2" and so on. If "~" and "~1" exist, the result is "~2".
  std::string temporaryName = "~";
  for (uint32_t number = 1; LookUpObject(className, temporaryName.c_str()); ++number)
    temporaryName = "~" + std::to_string(number);
  return temporaryName;
}

// Creates an object, or replaces the content of the existing object with this name if `mode` is
// FLTDEF_REPLACE. The existing object is never deleted, because pictures and links refer to its ID, which a
// new object would not get.
int32_t EmbeddedObjectWriter::CreateOrReplaceObject(const char* className, const char* name, uint32_t mode,
                                                    const Compare& hasSameContent, const Make& createObject) {
  name = NullToEmpty(name);
  tagTAVID id;
  // On success, `id` refers to the object to use, whether it was just created or an equal one was
  // found. The code below relies on this.
  const auto create = [&](std::string* storedName) {
    const int32_t result = AddWithFreeName(storedName, [&](const char* tried) -> int32_t {
      // An earlier import may have stored the same object with a number after its name.
      if (Tav_GetObjectIDA(infobase_, className, tried, &id) != TAV_OK) return createObject(tried, &id);
      // TAV_EXISTS makes AddWithFreeName try another name. TAV_OK ends the search and reuses the
      // equal object, so importing the same source again doesn't add more copies.
      return hasSameContent(id) ? TAV_OK : TAV_EXISTS;
    });
    // A "name taken" code is left only if no name was free, so it is logged here. Other errors are
    // passed on unchanged.
    return IsNameTaken(result) ? host_.LogFailure(TFERR_NOT_MADE, msg::kCannotDefineObject, name) : result;
  };
  const std::optional<tagTAVID> existing = LookUpObject(className, name);
  if (!existing || mode != FLTDEF_REPLACE) {
    std::string storedName = name;
    const int32_t result = create(&storedName);
    // The entry is also needed if `storedName` is still `name`. Suppose "logo" already leads to a
    // numbered object, and the next source has a "logo" equal to the one without a number. The
    // search then ends at "logo", and the map must lead back to it.
    if (result == 0 && (existing || storedName != name)) SetRenamedObject(className, name, id);
    return result;
  }

  // The new content is first created as a separate object and copied only when it is complete. An
  // unreadable file thus fails before the existing object is touched.
  std::string temporaryName = FindUnusedName(className);
  int32_t result = create(&temporaryName);
  if (result == 0 && CopyObject(infobase_, id, *existing) != TAV_OK)
    result = host_.LogFailure(TFERR_NOT_MADE, msg::kCannotDefineObject, name);
  // If creating failed, there may be no temporary object, and trying to delete it would log a
  // misleading error.
  if (LookUpObject(className, temporaryName.c_str()) &&
      Tav_DestroyObjectA(infobase_, className, temporaryName.c_str()) != TAV_OK)
    result = host_.LogFailure(TFERR_NOT_MADE, msg::kCannotDefineObject, name);
  return result;
}

int32_t EmbeddedObjectWriter::Load(const EmbeddedObjectHandler& handler, const char* name,
                                   const char* storedName, const FLTOBJECTDEF& definition, tagTAVID* id) {
  const char* const file = NullToEmpty(definition.file);
  int32_t loaded = handler.LoadFromFile(infobase_, storedName, definition.id, definition.format, file);
  // Either flag allows the picture to be stored unchanged. Without them, the error reaches
  // LogHandlerFailure below.
  if (loaded == kObjTooManyPixels && definition.flags & (FLTOBJECT_STORED | FLTOBJECT_KEEP_LARGE)) {
    // The return value is ignored on purpose: this only reports the handler's message, and the
    // picture is stored nevertheless.
    if (definition.flags & FLTOBJECT_KEEP_LARGE) LogHandlerFailure(handler, definition);
    loaded = StoreLargePicture(storedName, definition, id);
  }
  if (loaded == TFERR_NOT_HANDLED) {
    host_.Log(msg::kHandlerCannotLoad, definition.handler, name);
    return TFERR_NOT_MADE;
  }
  // Not logged, because AddWithFreeName will try the next name.
  if (IsNameTaken(loaded)) return loaded;
  if (loaded != 0) return LogHandlerFailure(handler, definition);

  // LoadFromFile doesn't return an ID, so the object is found by the name with which it was
  // stored.
  int32_t result = Tav_GetObjectIDA(infobase_, kHandlerObjectsClass, storedName, id);
  if (result == TAV_OK) {
    // The handler has stored the path of the file as the object's original file. If this is a temporary file,
    // only the extension of its path is useful. In this case, replace the path with a general name such as
    // "TMF1.bmp".
    const Properties properties(infobase_, *id);
    if (const std::string type = GetFileExtension(definition); !type.empty()) {
      result = properties.WriteText(kOriginalFileProperty, "TMF1." + type);
    } else if (IsEmpty(definition.originalFile)) {
      // No original file is known, so the path that the handler has stored is removed. The size is
      // checked first because there may be no such property.
      if (properties.Size(kOriginalFileProperty)) result = properties.Destroy(kOriginalFileProperty);
    } else if (!platform::ArePathsEquivalent(definition.originalFile, file)) {
      // The object was loaded from another file than its original, so the original path replaces
      // the one from the handler. If both paths are equivalent, the property is already correct.
      result = properties.WriteText(kOriginalFileProperty, definition.originalFile);
    }
  }
  return result == TAV_OK ? 0 : host_.LogFailure(TFERR_NOT_MADE, msg::kCannotDefineObject, name);
}

// Stores a picture that the handler rejects because it is too large to be displayed. The file is copied
// unchanged, just as the handler does with smaller pictures.
int32_t EmbeddedObjectWriter::StoreLargePicture(const char* storedName, const FLTOBJECTDEF& definition,
                                                tagTAVID* id) {
  if (const int32_t error =
          FileToObject(host_, infobase_, definition.file, 0, kHandlerObjectsClass, storedName, id))
    return error;
  // FileToObject copies only the bytes. This property records which handler the object belongs to,
  // so the object is deleted if it can't be written.
  const int32_t result = Properties(infobase_, *id).WriteText(kHandlerProperty, definition.handler);
  if (result != TAV_OK) Tav_DestroyObjectA(infobase_, kHandlerObjectsClass, storedName);
  return result;
}

int32_t EmbeddedObjectWriter::ReloadLinks(const tagTAVID& id, const FLTOBJECTDEF& definition) {
  // Other kinds of objects have no links to reload, so this succeeds without any change.
  if (!platform::EqualNoCase(NullToEmpty(definition.handler), kHypergraphicHandler)) return 0;
  const FoundHandler found = FindHandler(host_, definition.handler);
  if (found.isMissing) host_.Log(msg::kHandlerNotFound, definition.handler, definition.file);
  if (!found.handler) return TFERR_NOT_MADE;
  return found.handler->LoadLinks(infobase_, id, NullToEmpty(definition.file)) == 0
             ? 0
             : LogHandlerFailure(*found.handler, definition);
}

int32_t EmbeddedObjectWriter::DefineWithoutHandler(const char* name, const FLTOBJECTDEF& definition) {
  std::string head;
  // The header serves two purposes: it shows whether the file is in OLE 1 format, and its first
  // two bytes contain the version.
  if (ReadFileHead(host_, definition.file, ole::kOle1HeaderSize, &head) != 0) return TFERR_NOT_MADE;
  // Without the handler, the file can only be stored as an embedded object. It must be in OLE 1 format, and
  // it can't replace an existing object that has a handler.
  if (!ole::IsOle1Header(head) || LookUpObject(kHandlerObjectsClass, name)) {
    host_.Log(msg::kHandlerNotFound, definition.handler, name);
    return TFERR_NOT_MADE;
  }
  hasStoredAsOle_ = true;
  // The high byte comes first: the bytes 05 01 give 0x0501. Without the casts to uint8_t, a byte
  // of 0x80 or more could be sign-extended and overwrite the other half.
  const auto version =
      static_cast<uint16_t>(static_cast<uint8_t>(head[0]) << 8 | static_cast<uint8_t>(head[1]));
  return StoreOleObject(name, definition, version, ole::kOle1HeaderSize);
}

int32_t EmbeddedObjectWriter::StoreOleObject(const char* name, const FLTOBJECTDEF& definition,
                                             uint16_t version, size_t skippedBytes) {
  // `sizeof` includes the terminating zero in the handler name. The version is written with its
  // low byte first, so 0x0501 becomes 01 05. The two flags are single bytes with the value 0 or 1.
  const std::pair<const char*, std::string> values[] = {
      {kHandlerProperty, {kOleClass, sizeof kOleClass}},
      {kOleVersionProperty, {static_cast<char>(version), static_cast<char>(version >> 8)}},
      {kOleLinkedProperty, std::string(1, (definition.flags & FLTOBJECT_LINKED) != 0)},
      {kOleIconProperty, std::string(1, (definition.flags & FLTOBJECT_ICONIC) != 0)}};
  return StoreFileAsObject(kOleClass, name, definition, skippedBytes, [&](const tagTAVID& id) -> int32_t {
    for (const auto& [property, value] : values)
      if (const int32_t result = Properties(infobase_, id).Write(property, value)) return result;
    return TAV_OK;
  });
}

int32_t EmbeddedObjectWriter::StoreFileAsObject(const char* className, const char* name,
                                                const FLTOBJECTDEF& definition, size_t skippedBytes,
                                                const Describe& setProperties) {
  const std::optional<tagTAVID> existing = LookUpObject(className, name);
  const auto hasSameContent = [&](const tagTAVID& id) {
    // The stored object doesn't contain the skipped header, so the comparison must skip the same
    // bytes of the file.
    return HasFileContent(infobase_, id, definition.file, skippedBytes);
  };
  if (existing && definition.mode != FLTDEF_REPLACE) {
    if (hasSameContent(*existing)) return 0;
    // Unlike DefineHandlerObject, this returns an error for a different object with the same name.
    // Objects from an infobase continue and get a free name.
    if (!(definition.flags & FLTOBJECT_STORED)) {
      host_.Log(msg::kNotRedefined, className, name);
      return TFERR_NOT_REDEFINED;
    }
  }
  const auto createObject = [&](const char* storedName, tagTAVID* id) -> int32_t {
    if (const int32_t error =
            FileToObject(host_, infobase_, definition.file, skippedBytes, className, storedName, id)) {
      // This code must stay as it is, because CreateOrReplaceObject recognizes it and tries
      // another name. The other errors are reduced to two: the file doesn't exist, or the object
      // can't be made.
      if (IsNameTaken(error)) return error;
      return error == TFERR_NOT_FOUND ? TFERR_NOTHING_TO_DO : TFERR_NOT_MADE;
    }
    // The properties can only be written once the object exists. If that fails, the object is
    // deleted again, so that no object without its properties remains.
    if (setProperties(*id) == TAV_OK) return 0;
    host_.LogFailure(TFERR_NOT_MADE, msg::kCannotDefineObject, name);
    Tav_DestroyObjectA(infobase_, className, storedName);
    return TFERR_NOT_MADE;
  };
  return CreateOrReplaceObject(className, name, definition.mode, hasSameContent, createObject);
}

int32_t EmbeddedObjectWriter::LogHandlerFailure(const EmbeddedObjectHandler& handler,
                                                const FLTOBJECTDEF& definition) {
  std::string reason = handler.GetErrorText();
  const std::string name = platform::GetFileName(NullToEmpty(definition.originalFile));
  // Adds the file name only if the handler's text doesn't contain it: for "logo.bmp", "bad header"
  // becomes "logo.bmp: bad header". The fixed return value lets callers log and fail in one
  // statement.
  if (reason.find(name) == reason.npos) reason.insert(0, name + ": ");
  host_.Log(msg::kHandlerError, definition.handler, reason);
  return TFERR_NOT_MADE;
}

}  // namespace framework::infobase
