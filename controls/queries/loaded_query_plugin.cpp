/*
 * Connects a query field with the component library that understands the user's syntax and the
 * engine that knows the words and names of the infobase. The text and caret are wrapped in a
 * record and handed to the component, which says what kind of list fits there. `ChooseWordList`
 * then reuses the current iterator or gets a new one, and `CompleteQuery` lets the component
 * insert a chosen entry. `SetInfobase` has to come first, because the engine calls use its
 * pointer. Entry points can be missing from a component, so they are tested before a call.
 */
#include "controls/queries/loaded_query_plugin.h"

#include <algorithm>

#include "controls/base/library_startup.h"
#include "controls/errors/exceptions_and_error_codes.h"
#include "controls/lists/string_vector_iterator.h"
#include "controls/queries/localized_keywords.h"
#include "controls/queries/query_tree_diagram.h"
#include "controls/queries/strings.enu.h"
#include "manager/displayed_heading_list_api.h"
#include "query/conversion/legacy_query_syntax_converter.h"
#include "query/conversion/query_plugin_prefix.h"
#include "query/engine_query_error_and_comment_parser.h"
#include "query/query_element_at_caret.h"
#include "query/query_special_characters.h"

namespace controls {
namespace {

// The maximum number of characters that an inserted entry adds to a query. Every character may have to be
// escaped, and there may be quotes or operators around the entry.
constexpr size_t kMaxEntryLength = 4 * TAV_NAME_SIZE;

// The record points into the buffer of `typed`, which must outlive it and must not be resized
// meanwhile. The buffer size counts the terminating zero, but the length doesn't: "cat" gives 4
// and 3.
tagQUERYSTRINGA ToQueryString(query::TypedQuery& typed) {
  const auto length = static_cast<uint32_t>(typed.text.size());
  return {sizeof(tagQUERYSTRINGA),
          typed.text.data(),
          length + 1,
          0,
          length,
          static_cast<uint32_t>(typed.caret),
          static_cast<uint32_t>(typed.selection)};
}

// Keywords are tested first, because their kind also lies above `QUERYLIST_HEADINGS`. The messages
// from `kLevels` on must be in the same order as the kinds: `QUERYLIST_LEVELS + 2` gets `kLevels +
// 2`.
uint32_t GetLabelId(int32_t kind) {
  if (kind == QUERYLIST_KEYWORDS) return msg::kKeywords;
  if (kind >= QUERYLIST_HEADINGS) return msg::kHeadings;
  return kind >= QUERYLIST_LEVELS ? msg::kLevels + static_cast<uint32_t>(kind - QUERYLIST_LEVELS)
                                  : msg::kWords;
}

std::vector<std::string> ListKeywords(bool isOlderInfobase) {
  using enum query::QUERYTOKEN;
  std::vector<std::string> keywords;
  for (const auto token :
       {kLevel, kContents, kPartition, kField, kHighlighter, kHeadings, kNote, kPopup, kGroup})
    if (!isOlderInfobase || (token != kContents && token != kHeadings))
      keywords.emplace_back(GetLibraryKeywords().GetKeyword(token));
  return keywords;
}

// The server text is a query in the engine's language, followed by a comment that contains the text typed by
// the user. This function returns it without the comment.
std::string_view RemoveComment(std::string_view serverText) {
  // `comment` is a view into `serverText`, so its address gives the place from which to search
  // back for the bracket. In "cat [xy dog]" with "dog" as the typed text, the search starts at 7,
  // finds the bracket at 4 and leaves "cat ".
  const std::string_view comment = query::UnTranslateQuery(serverText);
  return comment.data() ? serverText.substr(0, serverText.rfind('[', comment.data() - serverText.data() - 1))
                        : serverText;
}

}  // namespace

LoadedQueryPlugin::LoadedQueryPlugin(std::string_view name, std::string_view defaultName)
    : binding_(std::make_shared<query::QueryComponentBinding>(name, GetLibraryLocale())) {
  // `name` is overwritten here so that `isAdvanced_` is about the component that was tried last.
  // If the default can't be loaded either, `binding_` is still not null, but `IsLoaded` returns
  // false.
  if (!binding_->IsLoaded())
    binding_ = std::make_shared<query::QueryComponentBinding>(name = defaultName, GetLibraryLocale());
  isAdvanced_ = name == query::kAdvancedComponent;
}

void LoadedQueryPlugin::SetInfobase(tagTAV* infobase, tagTAVBINDER* binder) {
  infobase_ = infobase;
  binder_ = binder;
  // The component needs the version too, because it translates queries for this infobase.
  binding_->SetInfobaseVersion(Tav_GetInfobaseVersion(infobase));
}

bool LoadedQueryPlugin::IsInfobaseInOlderFormat() const {
  return Tav_GetInfobaseVersion(infobase_) < query::kCurrentInfobaseVersion;
}

std::string LoadedQueryPlugin::ConvertToCurrentSyntax(const std::string& typed) const {
  if (!isAdvanced_ || !binding_->IsLoaded() || IsInfobaseInOlderFormat()) return typed;
  const query::ComponentResult rewritten =
      query::QueryText_Translate31To4(infobase_, typed, GetLibraryKeywords());
  // If a query consists only of "&", the conversion leaves nothing of it. Return the typed query, so that it
  // is rejected, and not treated as empty.
  if (rewritten.code != QUERY_OK || query::IsAllBlank(rewritten.text)) return typed;
  // Both forms are translated, and the user's own text is kept if the engine would get the same
  // query. The comments must be removed first, because they repeat the typed text and would make
  // the two differ.
  const query::ComponentResult before = binding_->ClientToServer(typed),
                               after = binding_->ClientToServer(rewritten.text);
  return RemoveComment(before.text) == RemoveComment(after.text) ? typed : rewritten.text;
}

LoadedQueryPlugin::WordList LoadedQueryPlugin::ChooseWordList(query::TypedQuery typed,
                                                              const WordList& current) const {
  const query::EntryPoints& entries = binding_->GetEntryPoints();
  // `typed` is a copy owned by this function, so the record stays valid until the function
  // returns.
  const tagQUERYSTRINGA record = ToQueryString(typed);
  tagQUERYITERATORINFOA info{};
  if (!HasWordLists() || !entries.Query_CreateListIteratorA ||
      entries.Query_GetIteratorInfoA(binding_->Handle(), &record, &info) != QUERY_OK)
    return {};
  // The component supplies this list itself. It is made anew on each call, since no request
  // describes it that could be compared with `current`.
  if (info.kind == QUERYLIST_OWN) return MakeComponentWordList(record);
  if (info.kind < QUERYLIST_WORDS || info.kind > QUERYLIST_KEYWORDS) return {};

  const query::ListRequest request{info.kind, info.name, info.mask};
  // The position isn't compared, so it can change while the iterator stays. A null iterator is
  // also kept, and a failed request is not repeated until it changes. The request doesn't name the
  // infobase, so `current` must come from the same one.
  const bool isSame = request.kind == current.request.kind && request.name == current.request.name &&
                      request.mask == current.request.mask;
  return {isSame ? current.iterator : MakeIterator(request), Ctl_Text(GetLabelId(info.kind)), info.position,
          request};
}

bool LoadedQueryPlugin::IsListOfValues(const WordList& list) const {
  constexpr uint32_t kText = 1;
  tagTAVID field;
  uint32_t type = 0;
  // The field must be found before its type can be read. If either step fails, the list counts as
  // text.
  return list.request.kind == QUERYLIST_FIELD_WORDS &&
         Tav_GetFieldIDA(infobase_, list.request.name.c_str(), &field) == TAV_OK &&
         Tav_GetFieldType(infobase_, &field, &type) == TAV_OK && type != kText;
}

LoadedQueryPlugin::WordList LoadedQueryPlugin::MakeComponentWordList(const tagQUERYSTRINGA& record) const {
  tagVLISTBOXITERATOR* iterator = nullptr;
  char position[TAV_NAME_SIZE] = "", label[TAV_NAME_SIZE] = "";
  if (binding_->GetEntryPoints().Query_CreateListIteratorA(binding_->Handle(), &record, &iterator, position,
                                                           sizeof position, label, sizeof label) != QUERY_OK)
    return {};
  // The deleter holds its own reference to the binding, so the binding outlives the last copy of
  // the list, even if this object is destroyed earlier.
  const auto destroy = [binding = binding_](tagVLISTBOXITERATOR* made) {
    if (const auto entry = binding->GetEntryPoints().Query_DestroyListIterator)
      entry(binding->Handle(), made);
  };
  return {{iterator, destroy}, label, position};
}

std::shared_ptr<tagVLISTBOXITERATOR> LoadedQueryPlugin::MakeIterator(
    const query::ListRequest& request) const {
  // Keywords come from the library's texts, so no engine iterator is needed.
  if (request.kind == QUERYLIST_KEYWORDS)
    return std::make_shared<StringVectorIterator>(ListKeywords(IsInfobaseInOlderFormat()));
  const auto made = std::make_shared<TavListIterator>();
  const auto create = [&](const char* name, const char* mask, tagTAVITERATOR** handle) {
    switch (request.kind) {
      case QUERYLIST_WORDS:
        return Tav_CreateTermIteratorA(infobase_, mask, handle);
      case QUERYLIST_NOTE_WORDS:
      case QUERYLIST_POPUP_WORDS:
        // Older infobases list these words under a fixed field name that begins with character 2.
        // Only the local `name` is replaced, and the request keeps its own for later comparisons.
        if (IsInfobaseInOlderFormat()) name = request.kind == QUERYLIST_NOTE_WORDS ? "\2Note" : "\2Popup";
        [[fallthrough]];
      case QUERYLIST_FIELD_WORDS:
        return Tav_CreateFieldTermIteratorA(infobase_, name, mask, handle);
      case QUERYLIST_HIGHLIGHTER_WORDS:
        return Tav_CreateHighlighterTermIteratorA(infobase_, name, mask, handle);
      case QUERYLIST_FIELDS:
        return Tav_CreateFieldIteratorA(infobase_, mask, handle);
      case QUERYLIST_HIGHLIGHTERS:
        return Tav_CreateHighlighterIteratorA(infobase_, mask, handle);
      case QUERYLIST_GROUPS:
        return Tav_CreateGroupIteratorA(infobase_, mask, handle);
      case QUERYLIST_HEADINGS:
        return CreateHeadingIterator(request, handle);
      case QUERYLIST_CHILDREN:
        return Tav_CreateWrittenChildrenIteratorA(infobase_, name, handle);
      default:
        return Tav_CreateLevelIteratorA(infobase_, mask, handle);
    }
  };
  // Any engine error becomes a null iterator, which callers see as a list that can't be read.
  return create(request.name.c_str(), request.mask.c_str(), &made->handle) == TAV_OK ? made : nullptr;
}

// Creates an iterator for the headings that can follow the ones typed so far. `request.name` consists of a
// level and the typed headings. The first of these headings belongs to this level, and each further one to
// the next lower level.
int32_t LoadedQueryPlugin::CreateHeadingIterator(const query::ListRequest& request,
                                                 tagTAVITERATOR** handle) const {
  // Both limits are for a name without a separator: `find` then returns `npos`, and `substr` would
  // throw if it began after the end. With "/" as the separator, "Book/One/Two" is split into
  // "Book" and "One/Two".
  const size_t end = std::min(request.name.find(query::kPathSeparator), request.name.size());
  const std::string named = request.name.substr(0, end),
                    given = request.name.substr(std::min(end + 1, request.name.size()));
  if (IsInfobaseInOlderFormat())
    return Tav_CreateHeadingIteratorA(infobase_, named.c_str(), given.empty() ? "*" : given.c_str(), handle);

  tagTAVID level;
  uint32_t depth = 0;
  char name[TAV_NAME_SIZE];
  // Each separator means one level further down. "One/Two" contains one, so the headings listed
  // are those one level below the named one.
  const auto below = static_cast<uint32_t>(std::ranges::count(given, query::kPathSeparator));
  // Each call uses the result of the one before, and `level` is overwritten with the lower level.
  // If there are more headings than levels, the lookup by depth fails and there is no list.
  if (Tav_GetLevelIDA(infobase_, named.c_str(), &level) != TAV_OK ||
      Tav_GetLevelDepth(infobase_, &level, &depth) != TAV_OK ||
      Tav_GetLevelByDepth(infobase_, depth + below, &level) != TAV_OK ||
      Tav_GetLevelNameA(infobase_, &level, name) != TAV_OK)
    return TAV_NOT_FOUND;
  return Tav_CreateWrittenHeadingIteratorA(infobase_, name, request.mask.c_str(), handle);
}

std::optional<query::TypedQuery> LoadedQueryPlugin::CompleteQuery(query::TypedQuery typed, const char* entry,
                                                                  bool force) const {
  const auto complete = binding_->GetEntryPoints().Query_TypeaheadA;
  // The component writes into this buffer through `out`, whose size is taken from the text. It
  // therefore has to be filled to its full size before the record is made.
  query::TypedQuery done{std::string(typed.text.size() + kMaxEntryLength, '\0')};
  const tagQUERYSTRINGA in = ToQueryString(typed);
  tagQUERYSTRINGA out = ToQueryString(done);
  if (!complete || complete(binding_->Handle(), entry, force, &in, &out) != QUERY_OK) return {};
  // Building the string from `c_str` drops the unused zeros at the end of the buffer.
  return query::TypedQuery{done.text.c_str(), out.caret, out.selection};
}

}  // namespace controls

// `component` must point to a `LoadedQueryPlugin`. The callback can end the listing early by
// returning zero, which isn't an error. It must copy a text that it wants to keep, because the
// nodes are gone after the loop.
int32_t QueryMapCreateMap(void* component, const char* query, QUERYMAPNODEPROC node, void* context) {
  using namespace controls;
  const LoadedQueryPlugin& from = *static_cast<LoadedQueryPlugin*>(component);
  return ZRCTRL_OK == Guarded([&] {
           for (const MapNode& each : LabelMap(ReadQueryMap(from.Binder()), from.Binding(), query))
             if (!node(context, each.kind, each.childCount, each.text.c_str())) break;
         });
}
