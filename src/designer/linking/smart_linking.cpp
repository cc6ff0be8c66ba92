// Linking tables without the user's help. The unlinked tables come one after the other, as if they had just
// been added: each is linked from one that was there before, or else leads to the start of some chain of
// links.
#include <algorithm>
#include <unordered_set>
#include <utility>

#include "designer/linking/link_set.h"
#include "framework/app/message.h"
#include "framework/options/options_store.h"
#include "platform/window/message_box.h"
#include "text_ids.h"

namespace vr {
namespace {

// The values of the option "LinkMethod".
enum class LinkMethod : int16_t { ByName, ByKey };

}  // namespace

class SmartLinking {
 public:
  SmartLinking(LinkSet& set, LinkSet::OtherWay otherWay)
      : set_(set),
        keys_(set.GetContext().NewForeignKeyLookup(otherWay == LinkSet::OtherWay::Offer
                                                       ? ForeignKeyLookup::LogOn::MayPrompt
                                                       : ForeignKeyLookup::LogOn::Silently)),
        hasServerTable_(std::ranges::any_of(set.GetBoxes(), [](const auto& box) {
          return box->GetTable() && box->GetTable()->IsServerTable();
        })) {}

  void run(LinkMethod method) {
    const std::vector<LinkBox*> unlinked = unlinkedInTableOrder();
    hasTried_ = !unlinked.empty();
    if (!hasTried_) return;
    method_ = hasServerTable_ ? method : LinkMethod::ByName;
    set_.moveBoxesToEnd(unlinked);
    placed_.clear();
    for (const auto& box : set_.GetBoxes()) placed_.push_back(box.get());
    placed_.resize(placed_.size() - unlinked.size());

    for (LinkBox* box : unlinked) {
      placed_.push_back(box);
      link(*box);
    }
    retryMarked();
    // One that no link was found for may still be the start of a chain: others can be linked from it.
    while (LinkBox* first = firstMarked()) {
      marked_.erase(first);
      retryMarked();
    }
    set_.Rearrange();
  }

  bool mayOfferOtherWay() const { return hasTried_ && !stopped_ && !hasLinked_ && hasServerTable_; }

 private:
  std::vector<LinkBox*> unlinkedInTableOrder() const {
    std::vector<LinkBox*> boxes;
    for (const DBTableItemBase* table : set_.GetContext().GetTables())
      if (LinkBox* box = set_.FindBoxByTable(table); box && !set_.IsBoxLinked(*box)) boxes.push_back(box);
    return boxes;
  }

  LinkBox* firstMarked() const {
    const auto found = std::ranges::find_if(placed_, [&](LinkBox* box) { return marked_.contains(box); });
    return found == placed_.end() ? nullptr : *found;
  }

  bool link(LinkBox& box) {
    if (placed_.size() < 2) return false;  // Others may be linked to the first box.
    const bool found = linkFromAny(box) || linkToAnyStart(box);
    if (!found && !stopped_) marked_.insert(&box);
    return found;
  }

  bool linkFromAny(LinkBox& box) {
    return std::ranges::any_of(placed_, [&](LinkBox* from) { return linkPair(*from, box); });
  }

  // No link leads to the start of a chain, or linkPair refuses.
  bool linkToAnyStart(LinkBox& box) {
    return std::ranges::any_of(
        placed_, [&](LinkBox* start) { return !marked_.contains(start) && linkPair(box, *start); });
  }

  // While some placement succeeds, others may too.
  void retryMarked() {
    for (bool found = true; found && !stopped_;) {
      found = false;
      for (LinkBox* box : placed_)
        if (marked_.erase(box)) found |= link(*box);
    }
  }

  bool linkPair(LinkBox& from, LinkBox& to) {
    if (stopped_ || marked_.contains(&from) || from.GetName() == to.GetName()) return false;
    const bool found = method_ == LinkMethod::ByKey ? linkByKey(from, to) : linkByNames(from, to);
    hasLinked_ |= found;
    return found;
  }

  bool linkByNames(LinkBox& from, LinkBox& to) {
    if (set_.HasOtherParent(to, &from)) return false;
    bool found = false;
    for (const LinkedRows& rows : rowsByName(from, to))
      found |= set_.AddLinkPair({&from, rows.fromRow, &to, rows.toRow}, LinkSet::Messages::Hide);
    return found;
  }

  // All fields of the key or none: a part of it would find records that don't belong together.
  bool linkByKey(LinkBox& from, LinkBox& to) {
    const std::vector<LinkedRows> key = rowsByKey(from, to);
    if (key.empty() || key.size() > kMostLinkedFields || set_.links_.size() >= kMostLinks ||
        set_.HasOtherParent(to, &from))
      return false;
    for (const LinkedRows& rows : key) set_.addPair({&from, rows.fromRow, &to, rows.toRow});
    if (set_.ValidateLink(from, to, LinkSet::Messages::Hide)) return true;
    set_.RemoveLink(from, to);
    return false;
  }

  static std::vector<LinkedRows> rowsByName(const LinkBox& from, const LinkBox& to) {
    std::vector<LinkedRows> rows;
    for (uint16_t toRow = 0; toRow < to.GetFields().size(); ++toRow) {
      const DBFieldItemBase& field = *to.GetFields()[toRow];
      const auto fromRow = from.FindRowByName(to.GetFieldName(toRow));
      if (fromRow && from.GetFields()[*fromRow]->GetValueType() == field.GetValueType())
        rows.push_back({*fromRow, toRow});
    }
    return rows;
  }

  // Several foreign keys between two tables mean different things, so the user has to choose.
  std::vector<LinkedRows> rowsByKey(const LinkBox& from, const LinkBox& to) {
    DBTableRecord *fromTable = from.GetTable()->GetTableRecord(), *toTable = to.GetTable()->GetTableRecord();
    const ForeignKeyLookup::Keys* keys = nullptr;
    if (!fromTable || !toTable) return {};
    if (keys_->Find(*fromTable, *toTable, keys)) {
      stopped_ = true;
      return {};
    }
    if (keys->size() != 1) return {};
    std::vector<LinkedRows> rows;
    const SQLForeignKey& key = keys->front();
    for (size_t i = 0; i < key.fromFields.size(); ++i) {
      const auto fromRow = from.FindRowByName(key.fromFields[i]), toRow = to.FindRowByName(key.toFields[i]);
      if (!fromRow || !toRow) return {};
      rows.push_back({*fromRow, *toRow});
    }
    return rows;
  }

  LinkSet& set_;
  const std::unique_ptr<ForeignKeyLookup> keys_;
  const bool hasServerTable_;
  LinkMethod method_ = LinkMethod::ByName;
  bool hasTried_ = false, stopped_ = false, hasLinked_ = false;
  std::vector<LinkBox*> placed_;
  std::unordered_set<LinkBox*> marked_;  // No link was found for them yet.
};

void LinkSet::moveBoxesToEnd(const std::vector<LinkBox*>& last) {
  for (const LinkBox* box : last) {
    const auto place = std::ranges::find(boxes_, box, [](const auto& one) { return one.get(); });
    std::rotate(place, place + 1, boxes_.end());
  }
}

void LinkSet::SmartLinkAll(OtherWay otherWay) {
  SmartLinking linking(*this, otherWay);
  int16_t& method = GetDatabaseOptions().LinkMethod;
  linking.run(LinkMethod(method));
  if (otherWay == OtherWay::Never || !linking.mayOfferOtherWay()) return;
  const bool wasByKey = LinkMethod(method) == LinkMethod::ByKey;
  if (QMMessageBoxIds(textId::visualLinkingCaption, wasByKey ? textId::askLinkByName : textId::askLinkByKey,
                      MB_YESNO | MB_ICONQUESTION) != IDYES)
    return;
  method = int16_t(wasByKey ? LinkMethod::ByName : LinkMethod::ByKey);
  linking.run(LinkMethod(method));
}

}  // namespace vr
