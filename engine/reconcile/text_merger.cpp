/*
 * Merges several versions of a record's text by means of a loaded module. `TextMerger` is itself
 * the table of callbacks that the module receives, and each callback finds its way back to the
 * object through `data`. During `Merge`, the module reads the versions with `ReadRecord`, writes
 * its result with `WriteOpen`, `WriteRecord` and `WriteClose`, and can borrow blocks of memory. A
 * callback's exception becomes a code and a text in `errorText`. `Check` turns a failing code from
 * the module back into an exception, once control has returned from it.
 */
#include "engine/reconcile/text_merger.h"

#include <algorithm>

#include "common/exception.h"
#include "common/record_text_parsing_and_serialization.h"
#include "engine/model/field_definition_cache.h"
#include "engine/model/fields_and_bookmarks.h"
#include "engine/model/heading_levels.h"
#include "engine/model/name_and_id_validation.h"
#include "engine/model/record_text_loading.h"
#include "language/enu/strings.h"

using common::CException;

// A text that the module is writing. The module only holds a pointer to it, while `writers_` owns
// it. `writer` sends its output to `Append`, which can cast back to this type because
// `tagTAVWRITE` is the base.
struct tagRECONWRITE : tagTAVWRITE {
  tagRECONWRITE() : tagTAVWRITE{Append}, writer(this, nullptr, common::SifMode::kStored) {}

  static int Append(tagTAVWRITE* self, const void* bytes, uint32_t count) {
    auto& text = static_cast<tagRECONWRITE*>(self)->text;
    const auto* begin = static_cast<const uint8_t*>(bytes);
    text.insert(text.end(), begin, begin + count);
    return 1;
  }

  // Declared before `writer`, so that it is created earlier and destroyed later than the object
  // that writes into it.
  std::vector<uint8_t> text;
  common::CWriteSIF writer;
};

// A temporary block for the module. Its size is the one that the constructor announces as the last
// entry of the callback table.
struct tagRECONPAGE {
  std::array<uint8_t, SRVREC_PAGE_SIZE> bytes{};
};

namespace engine {

// The functions that the module can call. They return errors as codes, because exceptions must not pass
// through the module.
struct TextMerger::Functions {
  // Runs the body of a callback and translates its exceptions. The table's `data` must already
  // point to the `TextMerger`.
  template <class Work>
  static int32_t RunCallback(RECONCILECALLBACK* table, Work&& work) {
    TextMerger& run = *static_cast<TextMerger*>(table->data);
    try {
      work(run, run.infobase_);
      return TAV_OK;
    } catch (const CException& failure) {
      common::CopyErrorText(failure.GetText(), table->errorText, sizeof table->errorText);
      return failure.GetCode();
    } catch (const std::bad_alloc&) {
      // `std::bad_alloc` derives from `std::exception`, so it has to be caught first to get its
      // own message.
      return common::SetErrorString(table->errorText, sizeof table->errorText, TAV_FAILED, msg::kOutOfMemory);
    } catch (const std::exception& failure) {
      common::CopyErrorText(failure.what(), table->errorText, sizeof table->errorText);
      return TAV_FAILED;
    }
  }

  // Looks up a pointer that came from the module. It is only compared, never followed, so a null
  // pointer or one that was already closed or freed ends in an error instead of a memory access.
  template <class Object>
  static auto Find(std::vector<std::unique_ptr<Object>>& objects, const Object* object) {
    const auto found =
        std::find_if(objects.begin(), objects.end(), [&](const auto& each) { return each.get() == object; });
    if (found == objects.end()) CException::Throw(TAV_FAILED, msg::kInvalidData);
    return found;
  }

  static int32_t GetFieldInfo(RECONCILECALLBACK* table, const tagTAVID* id, uint32_t* type, uint32_t* flags) {
    return RunCallback(table, [&](TextMerger&, CInfobase& infobase) {
      const storage::CBField* field = infobase.Get<FieldDefinitions>().Find(RequireId(id));
      if (!field) ThrowNotFound(msg::kFieldWord, *id);
      // The caller may pass null for either value that it doesn't need.
      if (type) *type = field->type;
      if (flags) *flags = field->flags;
    });
  }

  static int32_t GetLevelInfo(RECONCILECALLBACK* table, const tagTAVID* id, tagTAVSTYLE* style,
                              tagTAVPARA* para, tagTAVCHARA* character) {
    return RunCallback(table, [&](TextMerger&, CInfobase& infobase) {
      // The three structures are checked before `DecodeFormat` fills them.
      CheckFormat(style, para, character, false);
      if (!infobase.Get<LevelList>().LevelIdInUse(RequireId(id))) ThrowNotFound(msg::kLevelWord, *id);
      DecodeFormat(infobase, ReadStoredFormat<262>(infobase.ReadContainer(*id)), *style, *para, *character);
    });
  }

  static int32_t GetFieldID(RECONCILECALLBACK* table, const char* name, tagTAVID* id) {
    return RunCallback(table, [&](TextMerger&, CInfobase& infobase) {
      const auto found = FindFieldId(infobase, RequireName(name), kFieldClass);
      if (!found) ThrowNotFound(msg::kFieldWord, name);
      *id = *found;
    });
  }

  // Creates a field whose words are only indexed as part of the text around it, and not separately for the
  // field.
  static int32_t CreateField(RECONCILECALLBACK* table, const char* name, tagTAVID* id,
                             const tagTAVCHARA* character) {
    return RunCallback(table, [&](TextMerger&, CInfobase& infobase) {
      CheckFormat(character);
      *id = DefineField(infobase, {.name = RequireName(name),
                                   .indexOptions = kIndexInOuterField,
                                   .format = SrvMgr_SrvToTxrChar(*character)});
    });
  }

  static int32_t ReadRecord(RECONCILECALLBACK* table, uint32_t number, TXRPROC proc, void* context) {
    return RunCallback(table, [&](TextMerger& run, CInfobase& infobase) {
      // Versions can only be read while `Merge` is running, because `versions_` is null at other
      // times. Numbers start at 0: with three versions, 2 is the last valid one and 3 is an error.
      if (!run.versions_ || number >= run.versions_->size() || !proc)
        CException::Throw(TAV_FAILED, msg::kInvalidData);
      const TextVersion& version = (*run.versions_)[number];
      // A removed version takes precedence over any text it may have. The module receives a remark
      // as ordinary text in its place.
      if (version.isRemoved) {
        const std::string remark = common::GetMessageText(msg::kMasterRecordRemoved);
        proc(context, TXR_TEXT, reinterpret_cast<uintptr_t>(remark.data()), remark.size());
      } else if (version.loadedText) {
        // Text that is already in memory is used before the stored text is loaded. A version with
        // neither is read successfully, but yields no tokens.
        common::CReadSIF(proc, context, *version.loadedText);
      } else if (!version.text.IsNull()) {
        const std::vector<uint8_t> text =
            LoadText(infobase, *version.source, version.partition, version.text, version.compression);
        common::CReadSIF(proc, context, text);
      }
    });
  }

  // The result is set to null first, so that the module doesn't keep an undefined pointer if the
  // allocation fails.
  static int32_t WriteOpen(RECONCILECALLBACK* table, tagRECONWRITE** writer) {
    return RunCallback(table, [&](TextMerger& run, CInfobase&) {
      *writer = nullptr;
      *writer = run.writers_.emplace_back(std::make_unique<tagRECONWRITE>()).get();
    });
  }
  static int32_t WriteRecord(RECONCILECALLBACK* table, tagRECONWRITE* writer, uint32_t token, uintptr_t a,
                             uintptr_t b) {
    return RunCallback(table, [&](TextMerger& run, CInfobase&) {
      Find(run.writers_, writer)->get()->writer.WriteTxr(token, a, b);
    });
  }
  static int32_t WriteClose(RECONCILECALLBACK* table, tagRECONWRITE* writer) {
    return RunCallback(table, [&](TextMerger& run, CInfobase&) {
      const auto found = Find(run.writers_, writer);
      // Takes ownership before the entry is erased. The writer is therefore gone after this call,
      // even if `Finish` throws.
      const std::unique_ptr<tagRECONWRITE> closed = std::move(*found);
      run.writers_.erase(found);
      closed->writer.Finish();
      // Only now does the text count as the result. If the module closes several writers during
      // one merge, the last one wins.
      run.merged_ = std::move(closed->text);
    });
  }

  // Allocates a temporary block of memory. Its address never changes, so locking the block has no effect.
  static int32_t AllocateTemp(RECONCILECALLBACK* table, tagRECONPAGE** page) {
    return RunCallback(table, [&](TextMerger& run, CInfobase&) {
      *page = run.pages_.emplace_back(std::make_unique<tagRECONPAGE>()).get();
    });
  }
  static int32_t FreeTemp(RECONCILECALLBACK* table, tagRECONPAGE* page) {
    return RunCallback(table, [&](TextMerger& run, CInfobase&) { run.pages_.erase(Find(run.pages_, page)); });
  }
  static int32_t LockTemp(RECONCILECALLBACK* table, tagRECONPAGE* page, void** address) {
    return RunCallback(
        table, [&](TextMerger& run, CInfobase&) { *address = (*Find(run.pages_, page))->bytes.data(); });
  }
  static int32_t UnlockTemp(RECONCILECALLBACK* table, tagRECONPAGE* page) {
    // Nothing has to be unlocked, but an unknown block is still reported as an error.
    return RunCallback(table, [&](TextMerger& run, CInfobase&) { Find(run.pages_, page); });
  }
};

TextMerger::TextMerger(CInfobase& infobase, uint32_t kind, uint32_t options)
    : RECONCILECALLBACK{Functions::GetFieldInfo, Functions::GetLevelInfo, Functions::GetFieldID,
                        Functions::CreateField,  Functions::ReadRecord,   Functions::WriteOpen,
                        Functions::WriteRecord,  Functions::WriteClose,   Functions::AllocateTemp,
                        Functions::FreeTemp,     Functions::LockTemp,     Functions::UnlockTemp,
                        SRVREC_PAGE_SIZE},
      infobase_(infobase),
      module_(infobase.Get<TextMergingPluginLoader>()),
      kind_(kind),
      options_(options) {
  // Must be set before the module is initialized, since every callback depends on it.
  data = this;
  module_.Load();
  // If this throws, the destructor doesn't run, so `SrvRec_ReconcileTerminate` is only called
  // after a successful initialization.
  Check(module_.SrvRec_ReconcileInit(kind_, options_, this));
}

TextMerger::~TextMerger() {
  // Members are destroyed after this body, so the module can still free its temporary blocks
  // during the call.
  module_.SrvRec_ReconcileTerminate(this);
}

void TextMerger::Check(int32_t resultCode) const {
  // The text may fill the whole array without a terminating zero, so its length is limited to the
  // array's size.
  if (resultCode != 0)
    throw CException(resultCode, std::string(errorText, strnlen(errorText, sizeof errorText)));
}

// Returns no value if the module closed no writer, which differs from an empty merged text.
std::optional<std::vector<uint8_t>> TextMerger::Merge(const RecordVersions& versions) {
  versions_ = &versions;
  // Moving from an optional doesn't empty it, so without this a value left from the previous merge
  // could be returned again.
  merged_.reset();
  // Keeps the message of an earlier failure from being reported for this one.
  errorText[0] = 0;
  const int32_t result = module_.SrvRec_ReconcileText(kind_, options_, this);
  versions_ = nullptr;
  // Discards writers that the module left open. This comes before `Check`, so that it also happens
  // after an error. Temporary blocks aren't discarded here and last until they are freed or the
  // merger is destroyed.
  writers_.clear();
  Check(result);
  return std::move(merged_);
}

}  // namespace engine
