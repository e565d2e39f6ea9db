// The part of the scripted server, an in-memory engine for tests, that manages named items, objects,
// properties and the lists of their names.
#include <algorithm>

#include "scripted_model.h"

namespace {

// Returns a reference into the kind's vector, which is valid only until an item of that kind is
// added or removed. A kind without items gets an empty list from the map's operator[] and ends in
// ThrowNotFound. The exception must be thrown inside RunOnInfobase, which turns it into
// TAV_NOT_FOUND and a message.
Item& FindItem(tagSRVTAV* tav, uint32_t kind, const std::function<bool(const Item&)>& test) {
  auto& items = tav->current.items[kind];
  const auto found = std::find_if(items.begin(), items.end(), test);
  if (found == items.end()) ThrowNotFound();
  return *found;
}
// Ignores the case of A to Z, so "body" finds "Body". Other bytes must match exactly, because
// ToLower leaves them as they are.
Item& FindItem(tagSRVTAV* tav, uint32_t kind, const char* name) {
  return FindItem(tav, kind, [&](const Item& item) { return ToLower(item.name) == ToLower(name); });
}
Item& FindItem(tagSRVTAV* tav, uint32_t kind, const tagTAVID* id) {
  return FindItem(tav, kind, [&](const Item& item) { return item.id == *id; });
}
// Derives the depth from the address, so the argument must be the element in the SRV_LEVEL vector
// itself and not a copy. Index 2 gives 2 + 1 = 3; depths start at 1.
uint32_t GetDepth(tagSRVTAV* tav, const Item& level) {
  return static_cast<uint32_t>(&level - tav->current.items[SRV_LEVEL].data()) + 1;
}

// Names must be unique within a kind, regardless of case, but may recur in another kind. The test
// comes before NewId, so a refused call leaves the list and the ID counter unchanged. Items from
// the position on move back by one.
tagTAVID AddItem(tagSRVTAV* tav, uint32_t kind, Item item, size_t position) {
  auto& items = tav->current.items[kind];
  for (const Item& other : items) {
    if (ToLower(other.name) == ToLower(item.name)) throw Failure{TAV_EXISTS, "The name is taken."};
  }
  item.id = tav->NewId();
  items.insert(items.begin() + static_cast<ptrdiff_t>(std::min(position, items.size())), item);
  return item.id;
}
// AddItem takes the smaller of this and the list's size, which appends: with 4 items the position
// becomes 4.
constexpr size_t kAtEnd = SIZE_MAX;

void CopyName(const Item& item, char* name) {
  strcpy(name, item.name.c_str());
}

// Builds a copy of the names, so that changes in the infobase during Iterate don't affect the
// walk. The scope matters for SRV_OBJECTS alone, where it is the class.
std::vector<std::string> GetNames(tagSRVTAV* tav, uint32_t kind, const std::string& scope) {
  if (kind == SRV_CHILDREN) {  // every record is a heading here
    // Headings keep the order of the records, and equal ones stay. The other kinds go through the
    // set below, which drops duplicates and sorts by byte values, so levels come out by name and
    // not by depth.
    std::vector<std::string> headings;
    for (const Record& record : tav->current.records) headings.push_back(record.text);
    return headings;
  }
  std::set<std::string> names;
  if (kind == SRV_OBJECTS) {
    for (const auto& [key, object] : tav->current.objects) {
      if (key.first == scope) names.insert(key.second);
    }
  } else if (kind == SRV_WORDS) {
    for (const Record& record : tav->current.records) {
      // Splits at spaces. Without another space, find returns npos and min makes it the end of the
      // text. The test end > at drops empty pieces: "a  bc" gives "a" from 0 to 1, nothing at 2,
      // then "bc" from 3 to 5, and at = 6 ends the loop.
      for (size_t at = 0; at < record.text.size();) {
        const size_t end = std::min(record.text.find(' ', at), record.text.size());
        if (end > at) names.insert(record.text.substr(at, end - at));
        at = end + 1;
      }
    }
  } else {
    for (const Item& item : tav->current.items[kind]) names.insert(item.name);
  }
  return {names.begin(), names.end()};
}

// Begins up to `before` names earlier than the start, seen in the direction of the walk. With 5
// names, a forward walk from index 3 and before = 2, proc gets the indices 1, 2, 3 and 4. A proc
// that returns false ends the walk without an error.
void Iterate(const std::vector<std::string>& names, const std::string& start, uint32_t before, bool forward,
             SrvNameProc proc, void* user) {
  const auto count = static_cast<ptrdiff_t>(names.size());
  ptrdiff_t from = forward ? 0 : count - 1;
  if (!start.empty()) {
    from = std::find(names.begin(), names.end(), start) - names.begin();
    // A start that isn't in the sorted list stands for the next name: among "a", "c" and "d", "b"
    // gives index 1 in both directions. If every name sorts before it, the result is count, which
    // the next test rejects.
    if (from == count) from = std::lower_bound(names.begin(), names.end(), start) - names.begin();
  }
  // Also catches an empty list, where from is 0 going forward and -1 going backward. The clamp
  // needs this test first, since its upper bound count - 1 must not be below 0.
  if (from < 0 || from >= count) ThrowEndOfData();
  const ptrdiff_t step = forward ? 1 : -1;
  // Steps against the direction but stays in the list: forward from 1 with before = 3 gives -2,
  // clamped to 0; backward from 3 of 5 names with before = 2 gives 5, clamped to 4.
  ptrdiff_t at = std::clamp<ptrdiff_t>(from - step * static_cast<ptrdiff_t>(before), 0, count - 1);
  for (; at >= 0 && at < count; at += step) {
    // The flags combine: the only name of a list gets all three. Names sent ahead of the start
    // don't get SRV_NAME_AT_START.
    const uint32_t flags = (at == from ? SRV_NAME_AT_START : 0) | (at == 0 ? SRV_NAME_FIRST : 0) |
                           (at == count - 1 ? SRV_NAME_LAST : 0);
    if (!proc(user, flags, names[static_cast<size_t>(at)].c_str())) return;
  }
}

}  // namespace

// ---- Named items ----

int32_t Srv_AddLevel(tagSRVTAV* infobaseHandle, const char* name, const char* before,
                     const tagTAVSTYLE* style, const tagTAVPARA* para, const tagTAVCHARA* format,
                     const tagTAVID*, tagTAVID* id, uint32_t* depth, uint32_t* changeVersion, char* error) {
  return RunOnInfobase("Srv_AddLevel", infobaseHandle, changeVersion, error, [&] {
    // An empty name puts the new level at the top. Otherwise it takes the place of the named
    // level, which moves down: before a level of depth 2 the position is 1, the new level gets
    // depth 2 and the named one 3. An unknown name throws before anything has changed.
    const size_t position =
        *before ? GetDepth(infobaseHandle, FindItem(infobaseHandle, SRV_LEVEL, before)) - 1 : 0;
    *id = AddItem(infobaseHandle, SRV_LEVEL, {name, {}, *format, *para, *style}, position);
    *depth = static_cast<uint32_t>(position) + 1;
  });
}
// Serves levels and paragraph styles. The id, name and depth may be null for what the caller
// doesn't need, while the three formats are always written. The depth must be null for an item
// that isn't a level, because GetDepth counts from the start of the level list.
static void CopyLevel(tagSRVTAV* tav, const Item& level, tagTAVID* id, char* name, uint32_t* depth,
                      tagTAVSTYLE* style, tagTAVPARA* para, tagTAVCHARA* format) {
  if (id) *id = level.id;
  if (name) CopyName(level, name);
  if (depth) *depth = GetDepth(tav, level);
  *style = level.style;
  *para = level.para;
  *format = level.format;
}
int32_t Srv_ReadLevelName(tagSRVTAV* infobaseHandle, const char* name, tagTAVID* id, uint32_t* depth,
                          tagTAVSTYLE* style, tagTAVPARA* para, tagTAVCHARA* format, uint32_t* changeVersion,
                          char* error) {
  return RunOnInfobase("Srv_ReadLevelName", infobaseHandle, changeVersion, error, [&] {
    CopyLevel(infobaseHandle, FindItem(infobaseHandle, SRV_LEVEL, name), id, nullptr, depth, style, para,
              format);
  });
}
int32_t Srv_ReadLevelDepth(tagSRVTAV* infobaseHandle, uint32_t depth, char* name, tagTAVID* id,
                           tagTAVSTYLE* style, tagTAVPARA* para, tagTAVCHARA* format, uint32_t* changeVersion,
                           char* error) {
  return RunOnInfobase("Srv_ReadLevelDepth", infobaseHandle, changeVersion, error, [&] {
    const auto& levels = infobaseHandle->current.items[SRV_LEVEL];
    // Depths run from 1 to the number of levels. Zero needs its own test, as depth - 1 would wrap
    // around to the largest number and not be a valid index.
    if (depth == 0 || depth > levels.size()) throw Failure{TAV_FAILED, "Level depth is invalid."};
    CopyLevel(infobaseHandle, levels[depth - 1], id, name, nullptr, style, para, format);
  });
}
int32_t Srv_ReadLevel(tagSRVTAV* infobaseHandle, const tagTAVID* id, char* name, uint32_t* depth,
                      tagTAVSTYLE* style, tagTAVPARA* para, tagTAVCHARA* format, uint32_t* changeVersion,
                      char* error) {
  return RunOnInfobase("Srv_ReadLevel", infobaseHandle, changeVersion, error, [&] {
    CopyLevel(infobaseHandle, FindItem(infobaseHandle, SRV_LEVEL, id), nullptr, name, depth, style, para,
              format);
  });
}
// Replaces all three formats at once, while the name, ID and position stay. The item must be the
// reference from FindItem, since changes to a copy would be lost.
static void WritePara(Item& item, const tagTAVSTYLE* style, const tagTAVPARA* para,
                      const tagTAVCHARA* format) {
  item.style = *style;
  item.para = *para;
  item.format = *format;
}
int32_t Srv_WriteLevel(tagSRVTAV* infobaseHandle, const tagTAVID* id, const tagTAVSTYLE* style,
                       const tagTAVPARA* para, const tagTAVCHARA* format, uint32_t* changeVersion,
                       char* error) {
  return RunOnInfobase("Srv_WriteLevel", infobaseHandle, changeVersion, error,
                       [&] { WritePara(FindItem(infobaseHandle, SRV_LEVEL, id), style, para, format); });
}
int32_t Srv_AddField(tagSRVTAV* infobaseHandle, const char* name, uint32_t type, uint32_t indexOptions,
                     const tagTAVCHARA* format, uint32_t flags, const tagTAVID*, tagTAVID* id,
                     uint32_t* changeVersion, char* error) {
  return RunOnInfobase("Srv_AddField", infobaseHandle, changeVersion, error, [&] {
    *id = AddItem(infobaseHandle, SRV_FIELD, {name, {}, *format, {}, {}, type, indexOptions, flags}, kAtEnd);
  });
}
static void CopyField(const Item& field, uint32_t* type, uint32_t* indexOptions, tagTAVCHARA* format,
                      uint32_t* flags) {
  *type = field.type;
  *indexOptions = field.indexOptions;
  *format = field.format;
  *flags = field.flags;
}
int32_t Srv_ReadFieldName(tagSRVTAV* infobaseHandle, const char* name, tagTAVID* id, uint32_t* type,
                          uint32_t* indexOptions, tagTAVCHARA* format, uint32_t* flags,
                          uint32_t* changeVersion, char* error) {
  return RunOnInfobase("Srv_ReadFieldName", infobaseHandle, changeVersion, error, [&] {
    const Item& field = FindItem(infobaseHandle, SRV_FIELD, name);
    *id = field.id;
    CopyField(field, type, indexOptions, format, flags);
  });
}
int32_t Srv_ReadField(tagSRVTAV* infobaseHandle, const tagTAVID* id, char* name, uint32_t* type,
                      uint32_t* indexOptions, tagTAVCHARA* format, uint32_t* flags, uint32_t* changeVersion,
                      char* error) {
  return RunOnInfobase("Srv_ReadField", infobaseHandle, changeVersion, error, [&] {
    const Item& field = FindItem(infobaseHandle, SRV_FIELD, id);
    CopyName(field, name);
    CopyField(field, type, indexOptions, format, flags);
  });
}
int32_t Srv_WriteField(tagSRVTAV* infobaseHandle, const tagTAVID* id, const tagTAVCHARA* format,
                       uint32_t flags, uint32_t* changeVersion, char* error) {
  return RunOnInfobase("Srv_WriteField", infobaseHandle, changeVersion, error, [&] {
    Item& field = FindItem(infobaseHandle, SRV_FIELD, id);
    field.format = *format;
    field.flags = flags;
  });
}
int32_t Srv_GetFieldPictures(tagSRVTAV* infobaseHandle, uint32_t, char* buffer, uint32_t, uint32_t* used,
                             uint32_t* changeVersion, char* error) {
  return RunOnInfobase("Srv_GetFieldPictures", infobaseHandle, changeVersion, error, [&] {
    // Alternates formats and examples, each ended by a zero. The zero before the 1 is written as
    // \000 because an octal escape takes up to three digits; \01 would be read as a single
    // character.
    constexpr char kList[] = "d/m/y\0001/2/03\0y";  // the last format has no example
    // sizeof includes the zero that ends the literal, so used becomes 5 + 1 + 6 + 1 + 1 + 1 = 15.
    // The buffer must have room for that many bytes.
    memcpy(buffer, kList, *used = sizeof kList);
  });
}
int32_t Srv_AddParaStyle(tagSRVTAV* infobaseHandle, const char* name, const tagTAVSTYLE* style,
                         const tagTAVPARA* para, const tagTAVCHARA* format, const tagTAVID*, tagTAVID* id,
                         uint32_t* changeVersion, char* error) {
  return RunOnInfobase("Srv_AddParaStyle", infobaseHandle, changeVersion, error, [&] {
    *id = AddItem(infobaseHandle, SRV_PARA_STYLE, {name, {}, *format, *para, *style}, kAtEnd);
  });
}
int32_t Srv_ReadParaStyleName(tagSRVTAV* infobaseHandle, const char* name, tagTAVID* id, tagTAVSTYLE* style,
                              tagTAVPARA* para, tagTAVCHARA* format, uint32_t* changeVersion, char* error) {
  return RunOnInfobase("Srv_ReadParaStyleName", infobaseHandle, changeVersion, error, [&] {
    CopyLevel(infobaseHandle, FindItem(infobaseHandle, SRV_PARA_STYLE, name), id, nullptr, nullptr, style,
              para, format);
  });
}
int32_t Srv_ReadParaStyle(tagSRVTAV* infobaseHandle, const tagTAVID* id, char* name, tagTAVSTYLE* style,
                          tagTAVPARA* para, tagTAVCHARA* format, uint32_t* changeVersion, char* error) {
  return RunOnInfobase("Srv_ReadParaStyle", infobaseHandle, changeVersion, error, [&] {
    CopyLevel(infobaseHandle, FindItem(infobaseHandle, SRV_PARA_STYLE, id), nullptr, name, nullptr, style,
              para, format);
  });
}
int32_t Srv_WriteParaStyle(tagSRVTAV* infobaseHandle, const tagTAVID* id, const tagTAVSTYLE* style,
                           const tagTAVPARA* para, const tagTAVCHARA* format, uint32_t* changeVersion,
                           char* error) {
  return RunOnInfobase("Srv_WriteParaStyle", infobaseHandle, changeVersion, error,
                       [&] { WritePara(FindItem(infobaseHandle, SRV_PARA_STYLE, id), style, para, format); });
}
// The kind chooses the list. Later calls for this style must pass the same kind, because names and
// IDs are searched in that list alone.
int32_t Srv_AddStyle(tagSRVTAV* infobaseHandle, uint32_t kind, const char* name, const tagTAVCHARA* format,
                     const tagTAVID*, tagTAVID* id, uint32_t* changeVersion, char* error) {
  return RunOnInfobase("Srv_AddStyle", infobaseHandle, changeVersion, error, [&] {
    *id = AddItem(infobaseHandle, kind, {name, {}, *format}, kAtEnd);
  });
}
int32_t Srv_ReadStyleName(tagSRVTAV* infobaseHandle, uint32_t kind, const char* name, tagTAVID* id,
                          tagTAVCHARA* format, uint32_t* changeVersion, char* error) {
  return RunOnInfobase("Srv_ReadStyleName", infobaseHandle, changeVersion, error, [&] {
    *id = FindItem(infobaseHandle, kind, name).id;
    *format = FindItem(infobaseHandle, kind, name).format;
  });
}
int32_t Srv_ReadStyle(tagSRVTAV* infobaseHandle, uint32_t kind, const tagTAVID* id, char* name,
                      tagTAVCHARA* format, uint32_t* changeVersion, char* error) {
  return RunOnInfobase("Srv_ReadStyle", infobaseHandle, changeVersion, error, [&] {
    CopyName(FindItem(infobaseHandle, kind, id), name);
    *format = FindItem(infobaseHandle, kind, id).format;
  });
}
int32_t Srv_WriteStyle(tagSRVTAV* infobaseHandle, uint32_t kind, const tagTAVID* id,
                       const tagTAVCHARA* format, uint32_t* changeVersion, char* error) {
  return RunOnInfobase("Srv_WriteStyle", infobaseHandle, changeVersion, error,
                       [&] { FindItem(infobaseHandle, kind, id).format = *format; });
}
int32_t Srv_AddItem(tagSRVTAV* infobaseHandle, uint32_t kind, const char* name, const tagTAVID*, tagTAVID* id,
                    uint32_t* changeVersion, char* error) {
  return RunOnInfobase("Srv_AddItem", infobaseHandle, changeVersion, error, [&] {
    *id = AddItem(infobaseHandle, kind, {name, {}}, kAtEnd);
  });
}
int32_t Srv_GetItemID(tagSRVTAV* infobaseHandle, uint32_t kind, const char* name, tagTAVID* id,
                      uint32_t* changeVersion, char* error) {
  return RunOnInfobase("Srv_GetItemID", infobaseHandle, changeVersion, error,
                       [&] { *id = FindItem(infobaseHandle, kind, name).id; });
}
int32_t Srv_GetItemName(tagSRVTAV* infobaseHandle, uint32_t kind, const tagTAVID* id, char* name,
                        uint32_t* changeVersion, char* error) {
  return RunOnInfobase("Srv_GetItemName", infobaseHandle, changeVersion, error,
                       [&] { CopyName(FindItem(infobaseHandle, kind, id), name); });
}
int32_t Srv_RemoveItem(tagSRVTAV* infobaseHandle, uint32_t kind, const char* name, tagTAVID* id,
                       uint32_t* changeVersion, char* error) {
  return RunOnInfobase("Srv_RemoveItem", infobaseHandle, changeVersion, error, [&] {
    // The reference points into the vector, and erase moves the later items forward, so the ID
    // must be copied before the erase.
    const Item& item = FindItem(infobaseHandle, kind, name);
    *id = item.id;
    auto& items = infobaseHandle->current.items[kind];
    items.erase(items.begin() + (&item - items.data()));
  });
}
// Changes the name in place, so the ID and the position stay, and with them the depth if the item
// is a level.
int32_t Srv_RenameItem(tagSRVTAV* infobaseHandle, uint32_t kind, const char* oldName, const char* newName,
                       uint32_t* changeVersion, char* error) {
  return RunOnInfobase("Srv_RenameItem", infobaseHandle, changeVersion, error,
                       [&] { FindItem(infobaseHandle, kind, oldName).name = newName; });
}
int32_t Srv_Iterate(tagSRVTAV* infobaseHandle, uint32_t kind, const char* scope, const char*,
                    const char* start, uint32_t before, int32_t forward, SrvNameProc proc, void* user,
                    uint32_t* changeVersion, char* error) {
  const auto iterate = [&] {
    Iterate(GetNames(infobaseHandle, kind, scope), start, before, forward, proc, user);
  };
  // Must be looked up before RunOnInfobase, as Run removes the entry when it makes the call fail.
  // Run then throws without starting the body, so the names that were sent ahead aren't sent
  // twice.
  const auto fail = script.failingCalls.find("Srv_Iterate");
  // TAV_CHANGED means that others have saved. The client must then discard the names that it has already
  // received, so send some of them before the call fails.
  if (fail != script.failingCalls.end() && fail->second == TAV_CHANGED) iterate();
  return RunOnInfobase("Srv_Iterate", infobaseHandle, changeVersion, error, iterate);
}
int32_t Srv_Find(tagSRVPAGE* page, uint32_t, const tagTAVID*, uint32_t* index, int32_t* missing,
                 uint32_t* changeVersion, char* error) {
  return RunOnInfobase("Srv_Find", GetInfobase(page), changeVersion, error, [&] {
    *index = 0;
    *missing = 1;
  });
}

// ---- Objects and properties ----

static tagSRVOBJECT* OpenObject(tagSRVTAV* tav, const ObjectKey& key, const tagTAVID& id, bool writes) {
  // The handle belongs to the infobase until Srv_CloseObject takes it out; the infobase's
  // destructor deletes those still open. A handle for writing starts without content, so what the
  // client writes replaces the old content as a whole.
  auto* object = new tagSRVOBJECT;
  object->tav = tav;
  object->key = key;
  object->id = id;
  object->writes = writes;
  // A reader gets a copy and keeps seeing the content as it was on opening. The key must exist, as
  // operator[] would otherwise add an empty object; Srv_OpenObject gets it from FindObject.
  if (!writes) object->content = tav->current.objects[key].second;
  tav->objects.insert(object);
  return object;
}
static ObjectKey FindObject(tagSRVTAV* tav, const tagTAVID& id) {
  for (const auto& [key, object] : tav->current.objects) {
    if (object.first == id) return key;
  }
  ThrowNotFound();
}
int32_t Srv_CreateObject(tagSRVTAV* infobaseHandle, const char* className, const char* name, const tagTAVID*,
                         tagTAVID* id, tagSRVOBJECT** object, uint32_t* changeVersion, char* error) {
  return RunOnInfobase("Srv_CreateObject", infobaseHandle, changeVersion, error, [&] {
    // Unlike items, objects are compared with regard to case. The new object gets its ID now but
    // enters the map only when Srv_CloseObject is called with keep, so until then a search by name
    // or ID doesn't find it.
    if (infobaseHandle->current.objects.count({className, name}))
      throw Failure{TAV_EXISTS, "The name is taken."};
    *id = infobaseHandle->NewId();
    *object = OpenObject(infobaseHandle, {className, name}, *id, true);
  });
}
int32_t Srv_DestroyObject(tagSRVTAV* infobaseHandle, const char* className, const char* name,
                          uint32_t* changeVersion, char* error) {
  return RunOnInfobase("Srv_DestroyObject", infobaseHandle, changeVersion, error, [&] {
    if (!infobaseHandle->current.objects.erase({className, name})) ThrowNotFound();
  });
}
int32_t Srv_RenameObject(tagSRVTAV* infobaseHandle, const char* className, const char* oldName,
                         const char* newName, uint32_t* changeVersion, char* error) {
  return RunOnInfobase("Srv_RenameObject", infobaseHandle, changeVersion, error, [&] {
    // A map's key can't be changed in place, so the node is taken out, renamed and put back, which
    // moves the ID and content along. The node is empty if there is no such object.
    auto node = infobaseHandle->current.objects.extract({className, oldName});
    if (!node) ThrowNotFound();
    node.key().second = newName;
    infobaseHandle->current.objects.insert(std::move(node));
  });
}
int32_t Srv_OpenObject(tagSRVTAV* infobaseHandle, const tagTAVID* id, uint32_t access, uint32_t* size,
                       tagSRVOBJECT** object, uint32_t* changeVersion, char* error) {
  return RunOnInfobase("Srv_OpenObject", infobaseHandle, changeVersion, error, [&] {
    // The size is that of the saved content, even for a writer, whose handle starts empty. Only
    // the access value 2 opens for writing; every other value reads.
    const ObjectKey key = FindObject(infobaseHandle, *id);
    *size = static_cast<uint32_t>(infobaseHandle->current.objects[key].second.size());
    *object = OpenObject(infobaseHandle, key, *id, access == 2);
  });
}
int32_t Srv_CloseObject(tagSRVOBJECT* object, int32_t keep, char* error) {
  // Takes ownership, and the next line removes the handle from the infobase's set, before Run. The
  // handle is therefore gone even if the test makes the call fail, and the infobase's destructor
  // can't delete it a second time.
  const std::unique_ptr<tagSRVOBJECT> closed(object);
  object->tav->objects.erase(object);
  return Run("Srv_CloseObject", error, [&] {
    if (keep && object->writes) object->tav->current.objects[object->key] = {object->id, object->content};
  });
}
int32_t Srv_ReadObject(tagSRVOBJECT* object, void* buffer, uint32_t count, uint32_t offset, uint32_t* read,
                       uint32_t* changeVersion, char* error) {
  // Near the end fewer bytes are read: from 10 bytes, offset 8 and count 5 give 2. For an offset
  // past the end, copy would throw an exception that Run doesn't catch, so the test gives 0 bytes
  // instead.
  return RunOnInfobase("Srv_ReadObject", object->tav, changeVersion, error, [&] {
    *read = offset < object->content.size()
                ? static_cast<uint32_t>(object->content.copy(static_cast<char*>(buffer), count, offset))
                : 0;
  });
}
int32_t Srv_WriteObject(tagSRVOBJECT* object, const void* bytes, uint32_t count, uint32_t* changeVersion,
                        char* error) {
  // Appends, so the client must write the pieces in order. They stay in the handle until
  // Srv_CloseObject saves them.
  return RunOnInfobase("Srv_WriteObject", object->tav, changeVersion, error,
                       [&] { object->content.append(static_cast<const char*>(bytes), count); });
}
int32_t Srv_GetObjectID(tagSRVTAV* infobaseHandle, const char* className, const char* name, tagTAVID* id,
                        uint32_t* changeVersion, char* error) {
  return RunOnInfobase("Srv_GetObjectID", infobaseHandle, changeVersion, error, [&] {
    const auto found = infobaseHandle->current.objects.find({className, name});
    if (found == infobaseHandle->current.objects.end()) ThrowNotFound();
    *id = found->second.first;
  });
}
int32_t Srv_GetObjectName(tagSRVTAV* infobaseHandle, const tagTAVID* id, char* className, char* name,
                          uint32_t* changeVersion, char* error) {
  return RunOnInfobase("Srv_GetObjectName", infobaseHandle, changeVersion, error, [&] {
    const ObjectKey key = FindObject(infobaseHandle, *id);
    strcpy(className, key.first.c_str());
    strcpy(name, key.second.c_str());
  });
}
int32_t Srv_RemoveProperty(tagSRVTAV* infobaseHandle, const tagTAVID* owner, uint32_t type, const char* name,
                           uint32_t* changeVersion, char* error) {
  return RunOnInfobase("Srv_RemoveProperty", infobaseHandle, changeVersion, error, [&] {
    if (!infobaseHandle->current.properties.erase({type, *owner, name})) ThrowNotFound();
  });
}
int32_t Srv_ReadProperty(tagSRVTAV* infobaseHandle, const tagTAVID* owner, uint32_t type, const char* name,
                         SrvPropertyProc proc, void* user, uint32_t* changeVersion, char* error) {
  return RunOnInfobase("Srv_ReadProperty", infobaseHandle, changeVersion, error, [&] {
    const auto found = infobaseHandle->current.properties.find({type, *owner, name});
    if (found == infobaseHandle->current.properties.end()) ThrowNotFound();
    // proc gets a pointer into the map and not a copy, so it must not remove or overwrite this
    // property while it still reads the value.
    proc(user, owner, type, name, found->second.data(), static_cast<uint32_t>(found->second.size()));
  });
}
int32_t Srv_WriteProperty(tagSRVTAV* infobaseHandle, const tagTAVID* owner, uint32_t type, const char* name,
                          const void* value, uint32_t size, uint32_t* changeVersion, char* error) {
  return RunOnInfobase("Srv_WriteProperty", infobaseHandle, changeVersion, error, [&] {
    // operator[] creates a new property, and assign replaces the whole value of an old one. The
    // owner isn't looked up, so an ID without an item or object is accepted too.
    infobaseHandle->current.properties[{type, *owner, name}].assign(static_cast<const char*>(value), size);
  });
}
