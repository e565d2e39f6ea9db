// Makes random edits in all kinds of views and infobases, and compares the result with a list of all records.
// Only edited records may change, and Undo must restore everything to its old position.
//
// At the same time, the user types in a second window, another user writes, deletes and saves records or is
// killed while saving, and someone edits the master of a shadow. If the user edits a record that has changed
// in this way, the edit must either be rejected or be applied to the new text.
#include <optional>
#include <random>
#include <set>

#include "../time_limit.h"
#include "common/tavid.h"
#include "controls/document/testing/record_description.h"
#include "controls/document/testing/sample_infobase.h"
#include "controls/document/text/token_to_record_converter.h"
#include "controls/document_editing_api.h"
#include "platform/desk/testing/ui_driver.h"
#include "platform/test_process.h"
#include "user_process.h"

namespace long_run {
namespace {

using namespace desk;
using document::RequireSuccess;
using document::SampleInfobase;

constexpr int kEditsInAnInfobase = 25, kSecondsForThem = 60;
constexpr uint32_t kRecords = 16, kRecordsInAPart = 4;
constexpr char kMaster[] = "book.tav", kShadow[] = "mine.sdw";
constexpr char kAll[] = "[include:[universe][fulltext]]", kContents[] = "[include:[toc,1]]";
constexpr char kQuery[] = "[partition,Part][rank,99:[sum:garden tree]]";
constexpr uint32_t kViews[] = {DOCUMENT_VIEW_ALL,      DOCUMENT_VIEW_HITS,   DOCUMENT_VIEW_HITS_SORTED,
                               DOCUMENT_VIEW_HITPARTS, DOCUMENT_VIEW_TAGGED, DOCUMENT_VIEW_CHECKED};
enum Kind { kOrdinary, kNeverSaved, kOwnShadow, kReconciledShadow, kKinds };

struct Entry {
  tagTAVID id{}, level{};
  std::string text;
  bool isNew = false;  // if true, the record may have any ID and level
  // The previous text. A shadow may still contain it, because it gets its master's changes later.
  std::string former{};

  bool operator==(const Entry& other) const {
    const bool isSameText = text == other.text || former == other.text || text == other.former;
    return isSameText && (isNew || other.isNew || (id == other.id && level == other.level));
  }
};
using List = std::vector<Entry>;

List::iterator Find(List& list, const tagTAVID& id) {
  return std::ranges::find(list, id, &Entry::id);
}

std::string Printed(const List& list) {
  std::string all;
  for (const Entry& entry : list)
    all += "\n  " + std::to_string(entry.id.serial) + "." + std::to_string(entry.id.replicaLow % 100) +
           (IsNone(entry.level) ? "  " : "* ") + entry.text;
  return all;
}

class Views : public desk::test::DeskTest {
 protected:
  Views() {
    EXPECT_EQ(ZrCtrl_Initialize(0x409), 0);
    for (ZWND* const window : {&window_, &other_}) *window = desk::test::Open(kDocumentClass);
    Document_SetUndoLevels(window_, 1000);
  }
  ~Views() override {
    Close();
    for (const ZWND window : {window_, other_}) Wnd_Destroy(window);
    ZrCtrl_Terminate();
  }

  uint32_t Below(size_t limit) { return static_cast<uint32_t>(random_() % limit); }
  std::string AnyText() {
    constexpr const char* kWords[] = {"garden", "tree", "rose", "wall"};
    return kWords[Below(4)] + std::string(" ") + std::to_string(++texts_);
  }
  template <class... Words>
  void Tell(const Words&... words) {
    std::ostringstream line;
    (line << ... << words);
    trace_ += "\n" + line.str();
  }

  // ---- The infobase

  void Make() {
    own_.emplace(kMaster);
    own_->AddLevel("Part", "");
    Show(DOCUMENT_VIEW_ALL);
    for (uint32_t record = 0; record < kRecords; ++record) {
      // Each record starts with a different letter. Otherwise, a part of one record could look like another,
      // unchanged record.
      const std::string text = static_cast<char>('A' + record) + (" " + AnyText());
      RequireSuccess(Document_InsertA(window_, (text + (record + 1 < kRecords ? "\f" : "")).c_str(), 0));
      if (record % kRecordsInAPart > 0) continue;
      Document_SetSelection(window_, record, 0, record, 0);
      RequireSuccess(Document_SetLevel(window_, &own_->names.at("Part")));
      Document_SetSelection(window_, DOCUMENT_END, DOCUMENT_END, DOCUMENT_END, DOCUMENT_END);
    }
    part_ = own_->names.at("Part");
    RequireSuccess(Document_Flush(window_));
  }
  void MakeShadow() {
    const tagTAVCREATEOPTIONSA options{
        .size = sizeof options, .flags = TAVCREATE_SHADOW, .master = own_->infobase};
    tagTAV* made = nullptr;
    RequireSuccess(Tav_CreateInfobaseA(Tav_GetInfobaseSession(own_->infobase), kShadow, &options, &made));
    RequireSuccess(Tav_CommitA(made, nullptr, nullptr));
    Tav_CloseInfobase(made);
  }

  void Show(uint32_t view) {
    const char* const descriptions[] = {kAll, kContents};
    tagTAVPAGE* pages[2];
    if (binder_) Tav_DestroyBinder(binder_);  // this also releases its locks
    RequireSuccess(Tav_CreateBinderA(own_->infobase, kQuery, 2, descriptions, pages, &binder_));
    tagTAVCOUNT count{sizeof count};
    RequireSuccess(Tav_GetCount(pages[0], &count));
    for (uint32_t tags = 0; tags < count.view; tags += 4)
      RequireSuccess(Tav_TagRecord(pages[0], 1, Below(count.view), 1));
    RequireSuccess(Tav_GetCount(pages[1], &count));
    if (count.view > 0) RequireSuccess(Tav_TagChildren(pages[1], Below(count.view), 1));
    RequireSuccess(Document_SetBinderPage(window_, pages[0]));
    RequireSuccess(Document_SetViewRecords(window_, view));
    tagTAVPAGE* all = nullptr;
    RequireSuccess(Tav_AddPageA(binder_, kAll, &all));
    RequireSuccess(Document_SetBinderPage(other_, all));
  }
  void Close() {
    for (const ZWND window : {window_, other_}) Document_SetBinderPage(window, nullptr);
    theirs_.reset();
    own_.reset();
    binder_ = nullptr;
    path_ = nullptr;
  }
  void Open(const char* path, uint32_t view) {
    Close();
    own_.emplace(path_ = path, SampleInfobase::Existing{});
    Show(view);
  }

  List Read() {
    EXPECT_EQ(Document_Flush(window_), 0) << ZrCtrl_GetErrorA() << trace_;
    List list = Read(binder_);
    std::erase_if(list, [this](const Entry& entry) { return mayShow_.contains(entry.id); });
    return list;
  }
  static List Read(tagTAVBINDER* binder) {
    tagTAVPAGE* all = nullptr;
    tagTAVCOUNT count{sizeof count};
    RequireSuccess(Tav_AddPageA(binder, kAll, &all));
    RequireSuccess(Tav_GetCount(all, &count));
    List list;
    for (uint32_t index = 0; index < count.view; ++index) {
      document::TokenToRecordConverter builder;
      RequireSuccess(
          Tav_ReadPageRecordsA(all, index, 1, document::TokenToRecordConverter::OnToken, &builder));
      const document::Record record = builder.FinishFragment()->front();
      list.push_back({record.id, record.level, DescribeText(record)});
    }
    RequireSuccess(Tav_RemovePage(all));
    return list;
  }
  void Expect(const List& expected) {
    List now = Read();
    EXPECT_TRUE(now == expected) << trace_ << "\nbefore:" << Printed(states_.back())
                                 << "\nexpected:" << Printed(expected) << "\nthere is:" << Printed(now);
    for (const Entry& entry : expected)
      if (const auto at = Find(now, entry.id); at != now.end() && !entry.former.empty()) *at = entry;
    states_.push_back(std::move(now));
  }

  // ---- Edits

  struct Caret {
    tagTAVID record{};
    uint32_t offset = 0;
  };
  size_t GetLength(const tagTAVID& id) {
    const auto record = Find(states_.back(), id);
    return record == states_.back().end() ? 1 : record->text.size();
  }
  Caret LeaveSelection() {
    const uint32_t index = Document_GetCaretRecord(window_);
    Caret caret{.offset = Document_GetCaretPos(window_)};
    Document_SetSelection(window_, index, caret.offset, index, caret.offset);
    Document_GetRecordID(window_, index, &caret.record);
    return caret;
  }

  // Returns the expected records after replacing the selected text. Each "\f" in `text` ends a record. New
  // records are inserted at the position of the last selected record, or at that of the first one if nothing
  // is left of the last one.
  List Replaced(const Caret& from, const Caret& to, const std::string& text) {
    List list = states_.back();
    // If one of the selected records no longer exists, the edit must not change anything.
    for (const tagTAVID& id : selected_)
      if (Find(list, id) == list.end()) return list;
    std::istringstream records(Find(list, from.record)->text.substr(0, from.offset) + text +
                               Find(list, to.record)->text.substr(to.offset));
    List made;
    for (std::string record; std::getline(records, record, '\f');)
      made.push_back({.text = record, .isNew = true});
    for (size_t i = 0; i + 1 < made.size(); ++i) made[i].text += '|';
    const bool isFirstLeft = from.offset > 0 && to.offset + 1 == Find(list, to.record)->text.size();
    const tagTAVID kept = isFirstLeft ? from.record : to.record;
    for (const tagTAVID& gone : selected_)
      if (gone != kept) list.erase(Find(list, gone));
    const auto place = list.erase(Find(list, kept));
    list.insert(place, made.begin(), made.end());
    return list;
  }
  // Checks the result of an edit. If another user has just changed or deleted the records, the edit may be
  // rejected, or may affect a different part of the new text.
  void Replace(Caret from, Caret to, const std::string& text, int32_t code) {
    std::string shown = text;
    std::ranges::replace(shown, '\f', '/');
    Tell(code ? "refused: " : "", "puts '", shown, "' from ", from.record.serial, ':', from.offset, " to ",
         to.record.serial, ':', to.offset);
    if (code || IsNone(from.record)) return Expect(List(states_.back()));
    rewritten_.insert(selected_.begin(), selected_.end());
    List expected = Replaced(from, to, text);
    if (std::ranges::any_of(selected_, [this](const tagTAVID& id) { return overtaken_.contains(id); })) {
      const List now = Read();
      const bool isOne = from.record == to.record;
      for (from.offset = 0; from.offset < GetLength(from.record) && now != expected; ++from.offset)
        for (to.offset = isOne ? from.offset : 0; to.offset < GetLength(to.record) && now != expected;
             ++to.offset)
          expected = Replaced(from, to, text);
    }
    Expect(expected);
  }

  void Edit() {
    const uint32_t count = Document_GetRecordCount(window_);
    uint32_t first = Below(count);
    int32_t side = 0;
    if (!overtaken_.empty() && Below(2))
      Document_FindRecordByID(window_, &*overtaken_.begin(), &first, &side);
    const uint32_t last = std::min(count - 1, first + (Below(3) ? 0 : Below(3)));
    const auto isNew = [this](const tagTAVID& id) {
      return mayShow_.contains(id) && !overtaken_.contains(id);
    };
    selected_.clear();
    for (uint32_t index = first; index <= last; ++index)
      if (tagTAVID id; Document_GetRecordID(window_, index, &id) == 0) selected_.push_back(id);
    if (selected_.empty() || std::ranges::any_of(selected_, isNew)) return;
    const Caret from{selected_.front(), Below(GetLength(selected_.front()))};
    Caret to{selected_.back(), Below(GetLength(selected_.back()))};
    if (first == last) to.offset = std::max(from.offset, to.offset);
    Document_SetSelection(window_, last, to.offset, first, from.offset);
    if (Document_IsSelection(window_)) return Replace(from, to, "", Document_Delete(window_, 1, 1));
    const std::string text = AnyText() + (Below(2) ? "\f" + AnyText() : "");
    Replace(from, from, text, Document_InsertA(window_, text.c_str(), 0));
  }

  void SetLevel() {
    const Caret caret = LeaveSelection();
    List expected = states_.back();
    const auto record = Find(expected, caret.record);
    if (record == expected.end()) return;
    const tagTAVID level = IsNone(record->level) ? part_ : tagTAVID{};
    const int32_t code = Document_SetLevel(window_, IsNone(level) ? nullptr : &level);
    Tell(code ? "refused: " : "", "sets the level of ", caret.record.serial);
    if (code == 0) record->level = level, rewritten_.insert(caret.record);
    Expect(expected);
  }

  void Undo() {
    if (!Document_CanUndo(window_)) return;
    const int32_t code = Document_Undo(window_);
    Tell(code ? "refused: " : "", "undoes");
    const List now = Read(), before = states_.back();
    if (code == 0) states_.pop_back();
    while (!states_.empty() && states_.back() != now) states_.pop_back();
    if (!states_.empty()) return;
    ADD_FAILURE() << trace_ << "\nbefore:" << Printed(before) << "\nnever was:" << Printed(now);
    states_ = {now};
  }

  // Saves, and checks that the user can continue typing at the same position.
  void Save() {
    RequireSuccess(Document_Flush(window_));
    RequireSuccess(Document_Flush(other_));
    Caret caret = LeaveSelection();
    Tell("saves");
    RequireSuccess(Tav_CommitA(own_->infobase, nullptr, nullptr));
    RequireSuccess(Tav_RefreshInfobase(own_->infobase));
    states_.push_back(Read());
    if (Find(states_.back(), caret.record) == states_.back().end()) caret = LeaveSelection();
    if (IsNone(caret.record)) return;  // the view is empty
    selected_ = {caret.record};
    Replace(caret, caret, "+", Document_InsertA(window_, "+", 0));
    overtaken_.clear();
  }

  // ---- Others

  void ForEachState(const std::function<void(List& list)>& change) { std::ranges::for_each(states_, change); }

  void TypeElsewhere() {
    const uint32_t index = Below(Document_GetRecordCount(other_));
    tagTAVID id{};
    Document_GetRecordID(other_, index, &id);
    Document_SetSelection(other_, index, 0, index, 0);
    if (Document_InsertA(other_, "=", 0) || Document_Flush(other_)) return;
    Tell("= in the other window in ", id.serial);
    rewritten_.insert(id);
    ForEachState([&](List& list) {
      if (const auto at = Find(list, id); at != list.end()) at->text = "=" + at->text;
    });
  }

  // Returns the position in `page` of a random record that the window shows.
  std::optional<uint32_t> ShownIn(tagTAVPAGE* page) {
    tagTAVID id{};
    Document_GetRecordID(window_, Below(Document_GetRecordCount(window_)), &id);
    uint32_t index = 0;
    int32_t side = 0;
    if (Tav_FindRecordByID(page, &id, &index, &side) != TAV_OK || side != 0) return std::nullopt;
    return index;
  }

  static std::string LastWords(int death) { return "last words " + std::to_string(death); }
  // Starts a process that is killed while saving. Either all of its changes must be stored or none.
  static int DieWriting(uint32_t index) {
    static int deaths = 0;
    ++deaths;
    const pid_t process = fork();
    if (process != 0) return waitpid(process, nullptr, 0), deaths;
    try {
      RequireSuccess(Tav_Initialize(0x409));
      SampleInfobase infobase(std::filesystem::exists(kShadow) ? kShadow : kMaster,
                              SampleInfobase::Existing{});
      infobase.ReplaceRecord(index, LastWords(deaths));
      const auto report = [](void*, uint32_t percent, const char*) -> int32_t {
        if (percent >= static_cast<uint32_t>(deaths) * 7 % 101) kill(getpid(), SIGKILL);
        return 1;
      };
      Tav_CommitA(infobase.infobase, report, nullptr);
    } catch (const std::runtime_error&) {  // another user has locked the record
    }
    _exit(0);
  }

  void Overtake(const tagTAVID& id, const std::string& text) {
    overtaken_.insert(id);
    rewritten_.insert(id);
    ForEachState([&](List& list) {
      if (const auto at = Find(list, id); at != list.end()) *at = {id, {}, text + "|"};
    });
  }

  // Changes a record as another user. Usually, the window shows this record and hasn't been refreshed yet.
  void SaveAsAnotherUser() {
    if (!path_) return;
    if (!theirs_) theirs_.emplace(path_, SampleInfobase::Existing{});
    RequireSuccess(Tav_RefreshInfobase(theirs_->infobase));
    const uint32_t any = Below(kRecords), index = Below(3) ? ShownIn(theirs_->otherPage).value_or(any) : any;
    const std::string text = AnyText();
    const auto save = [this] { RequireSuccess(Tav_CommitA(theirs_->infobase, nullptr, nullptr)); };
    try {
      const tagTAVID id = theirs_->GetRecordId(index);
      if (mayShow_.contains(id)) return;
      switch (Below(5)) {
        case 0: {
          if (index >= kRecords) return;
          const std::string words = LastWords(mortal_.RunStep(static_cast<int>(index)));
          Tell("another user dies in a save of ", id.serial);
          RequireSuccess(Tav_RefreshInfobase(theirs_->infobase));
          List now = Read(theirs_->binder);
          if (Find(now, id)->text == words + "|") Overtake(id, words);
          break;
        }
        case 1:
          theirs_->Remove(index);
          save();
          Tell("another user deletes ", id.serial);
          overtaken_.insert(id);
          ForEachState([&](List& list) { std::erase_if(list, [&](const Entry& e) { return e.id == id; }); });
          break;
        case 2: {
          theirs_->InsertRecordAfter(index, text);
          const tagTAVID made = theirs_->GetRecordId(index + 1);
          save();
          Tell("another user puts ", made.serial, " behind ", id.serial);
          // If another record follows `id` in an older state, or if `id` doesn't exist there, Undo may insert
          // or remove records next to the new one. Then its position can't be predicted.
          const auto getNext = [&](List& list) {
            const auto at = Find(list, id);
            return at == list.end() || at + 1 == list.end() ? tagTAVID{} : at[1].id;
          };
          const tagTAVID next = getNext(states_.back());
          if (std::ranges::any_of(states_, [&](List& list) {
                return Find(list, id) == list.end() || getNext(list) != next;
              })) {
            mayShow_.insert(made);
            ForEachState(
                [&](List& list) { std::erase_if(list, [&](const Entry& e) { return e.id == made; }); });
            break;
          }
          ForEachState([&](List& list) { list.insert(Find(list, id) + 1, {made, {}, text + "|"}); });
          break;
        }
        default:
          theirs_->ReplaceRecord(index, text);
          save();
          Tell("another user writes '", text, "' into ", id.serial);
          Overtake(id, text);
      }
    } catch (const std::runtime_error&) {  // another user has locked the record
    }
  }

  // Edits the master without opening the shadow. Records that the shadow has changed must stay as they are.
  void EditMaster() {
    if (path_ != kShadow) return;
    SampleInfobase master(kMaster, SampleInfobase::Existing{});
    const List before = Read(master.binder);
    const uint32_t index = ShownIn(master.otherPage).value_or(Below(before.size()));
    const tagTAVID id = before[index].id;
    if (!IsNone(before[index].level) || mastersFormer_.contains(id) || mayShow_.contains(id)) return;
    const std::string text = AnyText();
    const uint32_t kind = Below(5);
    if (kind == 0) {
      master.InsertRecordAfter(index, text);
      mayShow_.insert(master.GetRecordId(index + 1));
      Tell("the master gets '", text, "' behind ", id.serial);
      return RequireSuccess(Tav_CommitA(master.infobase, nullptr, nullptr));
    }
    const bool isDeleted = kind == 1;
    if (isDeleted)
      master.Remove(index);
    else
      master.ReplaceRecord(index, text);
    RequireSuccess(Tav_CommitA(master.infobase, nullptr, nullptr));
    Tell("the master has '", isDeleted ? "" : text, "' for ", id.serial);
    mastersFormer_[id] = before[index].text;
    if (rewritten_.contains(id)) return;
    overtaken_.insert(id);
    if (isDeleted) mayShow_.insert(id);
    ForEachState([&](List& list) {
      if (isDeleted)
        std::erase_if(list, [&](const Entry& entry) { return entry.id == id; });
      else if (const auto at = Find(list, id); at != list.end())
        at->former = std::exchange(at->text, text + "|");
    });
  }

  // Publishes a new edition of the master. Records that the reader hasn't changed must get the new text, and
  // all others must stay unchanged.
  void Publish(uint32_t view) {
    Save();
    RequireSuccess(Document_Flush(window_));
    RequireSuccess(Tav_CommitA(own_->infobase, nullptr, nullptr));
    List expected = Read();
    Close();
    {
      SampleInfobase master(kMaster, SampleInfobase::Existing{});
      const List before = Read(master.binder);
      for (uint32_t index = 0; index < before.size(); ++index) {
        const auto mine = std::ranges::find(expected, before[index]);
        if (mine == expected.end() || merged_.contains(mine->id)) continue;
        rewritten_.erase(mine->id);
        if (!IsNone(mine->level) || Below(2)) continue;
        master.ReplaceRecord(index, "edited " + std::to_string(index));
        mine->text = "edited " + std::to_string(index) + "|";
      }
      const auto last = static_cast<uint32_t>(before.size() - 1);
      master.InsertRecordAfter(last, "added");
      mayShow_.insert(master.GetRecordId(last + 1));
      RequireSuccess(Tav_CommitA(master.infobase, nullptr, nullptr));
    }
    Open(kShadow, view);
    Reconcile(std::move(expected));
  }

  // Reconciles the shadow with its master. If both have changed a record, the result must contain both texts.
  // If the reader's changes were undone, the master's text may replace the record.
  void Reconcile(List expected) {
    constexpr uint32_t kAllVersions = 7;
    RequireSuccess(Tav_ReconcileShadowA(own_->infobase, TAVRECONCILE_ALL, kAllVersions, nullptr, nullptr));
    RequireSuccess(Tav_CommitA(own_->infobase, nullptr, nullptr));
    Tell("reconciles");
    std::set<tagTAVID> fromMaster = std::exchange(mayShow_, {});
    List now = Read();
    for (const auto& [id, former] : mastersFormer_) {
      const auto mine = Find(expected, id), merged = Find(now, id);
      if (mine == expected.end()) continue;
      // If the record was already merged before, the reader's own text ends at the first "|". The master's
      // versions after it are replaced with newer ones.
      const size_t ownEnd = merged_.contains(id) ? mine->text.find('|') : mine->text.size() - 1;
      const std::string own = mine->text.substr(0, ownEnd);
      const bool isThere = merged != now.end() && merged->text.find(own) != std::string::npos;
      if (isThere)
        merged_.insert(id);
      else
        rewritten_.erase(id);
      if (!isThere && (mine->text != former || !IsNone(mine->level))) continue;
      // If the master has deleted the record and added another one at its position, the reader's text moves
      // to the next free position.
      const bool mayMove =
          merged != now.end() && merged->text.find("<Master Record Removed>") != std::string::npos;
      if (mayMove) fromMaster.insert(id);
      if (mayMove || merged == now.end())
        expected.erase(mine);
      else
        *mine = *merged;
    }
    for (const tagTAVID& id : fromMaster) {
      EXPECT_TRUE(mastersFormer_.contains(id) || Find(now, id) != now.end()) << id.serial << " is missing";
    }
    for (size_t index = 0; index < now.size(); ++index)
      if (fromMaster.contains(now[index].id))
        expected.insert(expected.begin() + static_cast<ptrdiff_t>(std::min(index, expected.size())),
                        now[index]);
    mastersFormer_.clear();
    Expect(expected);
    states_ = {states_.back()};
  }

  void Work(int edits) {
    for (; edits > 0 && !HasFailure(); --edits) {
      switch (Below(20)) {
        case 0:
          SetLevel();
          break;
        case 1:
          TypeElsewhere();
          break;
        case 2:
          SaveAsAnotherUser();
          break;
        case 3:
          if (path_) Save();
          break;
        case 4:
          EditMaster();
          break;
        case 5:
        case 6:
        case 7:
          Undo();
          break;
        default:
          Edit();
      }
    }
    while (Document_CanUndo(window_) && !HasFailure()) Undo();
  }

  void WorkOn(Kind kind, uint32_t view) {
    LimitTime(kSecondsForThem);
    trace_.clear();
    Close();
    Tell("infobase ", kind, ", view ", view);
    for (const char* path : {kShadow, kMaster}) std::filesystem::remove(path);
    rewritten_.clear();
    mastersFormer_.clear();
    mayShow_.clear();
    merged_.clear();
    overtaken_.clear();
    Make();
    if (kind == kNeverSaved) {
      Show(view);
      states_ = {Read()};
      return Work(kEditsInAnInfobase);
    }
    RequireSuccess(Tav_CommitA(own_->infobase, nullptr, nullptr));
    if (kind != kOrdinary) MakeShadow();
    const char* const path = kind == kOrdinary ? kMaster : kShadow;
    Open(path, view);
    states_ = {Read()};
    if (kind == kReconciledShadow) Work(kEditsInAnInfobase), Publish(view);
    Work(kEditsInAnInfobase);
    if (kind != kOrdinary) Publish(view);
    Save();
    RequireSuccess(Tav_CommitA(own_->infobase, nullptr, nullptr));
    Open(path, view);
    Tell("opens it again");
    Expect(List(states_.back()));
    LimitTime(0);
  }

  platform::TestProcess mortal_{[] {
    platform::TestProcess::Steps steps;
    for (uint32_t index = 0; index < kRecords; ++index) steps.push_back([=] { return DieWriting(index); });
    return steps;
  }()};
  ZWND window_ = nullptr, other_ = nullptr;
  std::optional<SampleInfobase> own_, theirs_;
  const char* path_ = nullptr;  // null until the infobase has been saved
  tagTAVBINDER* binder_ = nullptr;
  tagTAVID part_{};
  std::vector<tagTAVID> selected_;
  // Records that another user has changed or deleted. The window may still show their previous state.
  std::set<tagTAVID> overtaken_;
  std::vector<List> states_;      // all states since the last save
  std::set<tagTAVID> rewritten_;  // records that the shadow has changed
  // Old texts of records that were edited in the master since the last edition
  std::map<tagTAVID, std::string> mastersFormer_;
  std::set<tagTAVID> merged_;  // records in which the reader's text and the master's text have been merged
  // Records that the master has added or deleted since the last edition; they are ignored in comparisons
  std::set<tagTAVID> mayShow_;
  int texts_ = 0;
  std::string trace_;
  std::mt19937 random_{thisProcess.seed};
};

TEST_F(Views, ChangeOnlyEditedRecords) {
  for (int edits = thisProcess.edits; edits > 0 && !HasFailure(); edits -= kEditsInAnInfobase)
    WorkOn(static_cast<Kind>(Below(kKinds)), kViews[Below(std::size(kViews))]);
}

}  // namespace
}  // namespace long_run
