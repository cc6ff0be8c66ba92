// The diagram's way from the report and back.
#include <algorithm>

#include "database/access/registry/driver_registry.h"
#include "designer/linking/link_set.h"
#include "framework/app/message.h"
#include "framework/app/system.h"
#include "framework/options/options_store.h"
#include "platform/system/names.h"
#include "platform/window/message_box.h"
#include "text_ids.h"

namespace vr {
namespace {

constexpr size_t kMostNewBoxes = 10;
// Tables remember the places of their boxes. This one says that the user has removed the box; a new table has
// Rect().
constexpr Rect kRemovedFromDiagram = {0, 0, -1, -1};

// The order matters: only an empty rectangle can mean new or removed. Any empty one other than
// Rect() counts as removed, not just kRemovedFromDiagram.
uint8_t choiceOf(const Rect& remembered) {
  if (!remembered.empty()) return LinkSet::ShownTables;
  return remembered == Rect() ? LinkSet::NewTables : LinkSet::RemovedTables;
}

bool allowsSeveralStartingPoints() {
  const auto setting =
      DBReadRegistryValue(QMMakeMachineSettingsKey("DatabaseOptions"), "AllowMultipleLinkPaths");
  // Without the setting the answer is no. With it, every value but "No" allows them.
  return setting && !equalNames(*setting, "No");
}

}  // namespace

bool LinkSet::ReloadDiagram() {
  // Comes first because it stores the places of the open boxes in their tables, and CollectTables
  // sorts the tables by these.
  CloseAllBoxes();
  const LinkContext::Tables added = CollectTables(NewTables);
  const bool showsNew = added.size() <= kMostNewBoxes;
  for (DBTableItemBase* table : CollectTables(ShownTables)) AddBox(*table);
  if (showsNew)
    for (DBTableItemBase* table : added) AddBox(*table);
  // May add boxes too, for linked tables that were removed or are among too many new ones. Smart
  // linking has to wait for it, as it links only boxes that have no link.
  LoadLinksFromReport();
  if (showsNew && GetDatabaseOptions().AutoSmartLinkWhenEnterGL) SmartLinkAll(OtherWay::Never);
  // With 12 new tables none gets a box at first. If the report's links bring in 3 of them, 9 are
  // left and the answer is true. With 10 all get boxes, and it is false.
  return boxes_.empty() ||
         std::ranges::any_of(added, [&](const DBTableItemBase* table) { return !FindBoxByTable(table); });
}

// ---- Boxes

LinkContext::Tables LinkSet::CollectTables(uint8_t choices) const {
  LinkContext::Tables tables = context_->GetTables();
  std::erase_if(tables, [&](const DBTableItemBase* table) {
    // AllTables is in every table's mask, so that choice keeps everything. For ShownTables |
    // NewTables, which is 10, a removed table has the mask 1 | 4 = 5; 10 & 5 is 0 and it goes.
    return !(choices & (AllTables | choiceOf(table->GetRect())));
  });
  return tables;
}

LinkBox* LinkSet::FindBoxByTable(const DBTableItemBase* table) const {
  const auto found = std::ranges::find(boxes_, table, [](const auto& box) { return box->GetTable(); });
  // A box may have lost its table, and a search for null would find that box.
  return table && found != boxes_.end() ? found->get() : nullptr;
}

LinkBox* LinkSet::FindBoxByName(std::string_view name) const {
  const auto found = std::ranges::find(boxes_, name, [](const auto& box) { return box->GetName(); });
  return found == boxes_.end() ? nullptr : found->get();
}

LinkBox* LinkSet::FindBoxOfField(const DBFieldItemBase& field) const {
  const auto found =
      std::ranges::find_if(boxes_, [&](const auto& box) { return box->FindRowByField(field).has_value(); });
  return found == boxes_.end() ? nullptr : found->get();
}

LinkBox& LinkSet::AddBox(DBTableItemBase& table) {
  // The vector holds pointers, so references to boxes, and those in links_, stay good when it
  // grows.
  LinkBox& box = *boxes_.emplace_back(std::make_unique<LinkBox>(table));
  const Size size = box.GetPreferredSize(look);
  const Rect remembered = table.GetRect();
  box.place = remembered.empty() ? Rect{0, 0, size.cx, size.cy}.moved(freePlace_) : remembered;
  UpdateExtents();
  return box;
}

LinkBox& LinkSet::boxOf(DBTableItemBase& table) {
  LinkBox* box = FindBoxByTable(&table);
  return box ? *box : AddBox(table);
}

void LinkSet::removeBoxesIf(const std::function<bool(const LinkBox&)>& goes) {
  // Links go first: they point to the boxes, and `goes` still has to look at these.
  std::erase_if(links_, [&](const BoxLink& link) { return goes(*link.from) || goes(*link.to); });
  std::erase_if(boxes_, [&](const auto& box) { return goes(*box); });
  UpdateExtents();
}

void LinkSet::RemoveBoxes(std::span<LinkBox* const> removed) {
  // Tables are marked while their boxes still exist. Afterwards the pointers in `removed` are
  // dangling.
  for (LinkBox* box : removed)
    if (box->GetTable()) box->GetTable()->SetRect(kRemovedFromDiagram);
  removeBoxesIf([&](const LinkBox& box) { return std::ranges::count(removed, &box) > 0; });
}

void LinkSet::RememberPlaces() {
  for (const auto& box : boxes_)
    if (box->GetTable()) box->GetTable()->SetRect(box->place);
}

void LinkSet::CloseAllBoxes() {
  RememberPlaces();
  // Unlike RemoveBoxes this does not mark the tables as removed, so ReloadDiagram shows them
  // again.
  removeBoxesIf([](const LinkBox&) { return true; });
}

// ---- Links

void LinkSet::loadLink(const DBTableLink& link) {
  // A link needs both boxes, so a missing one is added even if the user had removed it.
  LinkBox &from = boxOf(*link.fromTable), &to = boxOf(*link.toTable);
  for (size_t i = 0; i < link.fromFields.size(); ++i) {
    const auto fromRow = from.FindRowByField(*link.fromFields[i]),
               toRow = to.FindRowByField(*link.toFields[i]);
    // A field that its box no longer has costs only its own pair: of 3 pairs, 2 are loaded. If
    // none is left, there is no link and the options below are dropped.
    if (fromRow && toRow) addPair({&from, *fromRow, &to, *toRow});
  }
  BoxLink* made = find(from, to);
  if (!made) return;
  // The index number is taken over only for tables that are not on a server.
  if (!link.toTable->IsServerTable()) made->index = link.indexNumber;
  made->partialMatch = link.partialMatch;
  made->lookupType = link.lookupType;
  made->joinType = link.joinType;
}

void LinkSet::LoadLinksFromReport() {
  links_.clear();
  bool hasNewPlaces = false;
  for (const auto& link : context_->GetLinks()) {
    hasNewPlaces |= link->fromTable->GetRect().empty() || link->toTable->GetRect().empty();
    loadLink(*link);
  }
  noteIndexes();
  // Waits until all links are loaded, because boxes are arranged by their links. One linked table
  // without a place is enough to rearrange them all.
  if (hasNewPlaces) Rearrange();
}

ErrorCode LinkSet::WriteLinksToReport() {
  LinkContext::Links made;
  for (const BoxLink& link : links_)
    if (auto one = ToTableLink(link)) made.push_back(std::move(one));
  // The list is complete before the report is touched. After a failure indexDeleted_ stays set, so
  // Cancel is still refused.
  if (auto e = context_->ReplaceLinks(made)) return e;
  noteIndexes();
  indexDeleted_ = false;
  return 0;
}

ErrorCode LinkSet::ApplyLinks() {
  // Only a warning: the links are written whatever the number of starting points.
  if (CollectStartingPoints().size() > 1 && !allowsSeveralStartingPoints())
    QMMessageBoxIds(textId::visualLinkingCaption, textId::severalStartingPoints, MB_OK | MB_ICONEXCLAMATION);
  return WriteLinksToReport();
}

ErrorCode LinkSet::FinishDiagram() {
  // The boxes, and with them the links shown, are given up only once the report has the links.
  if (auto e = ApplyLinks()) return e;
  CloseAllBoxes();
  return 0;
}

}  // namespace vr
