// Linking tables without the user's help. Foreign keys come first: each table leads to those that its keys
// name. Where another one leads there already, the link goes the other way, so that several tables can refer
// to one. Then the names of fields serve tables that have no keys, or all, if the user has chosen names. For
// these the unlinked tables come one after the other, as if they had just been added: each is linked from one
// that was there before, or else leads to the start of some chain of links.
//
// Where keys tell how tables belong together, equal names don't: an order's line has the price of its day,
// and two tables of names have none in common.
#include <algorithm>
#include <unordered_set>
#include <utility>

#include "designer/linking/link_set.h"
#include "framework/app/message.h"
#include "framework/options/options_store.h"
#include "platform/window/message_box.h"
#include "text_ids.h"

namespace vr {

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
    hasTried_ = !unlinkedInTableOrder().empty();
    if (!hasTried_) return;
    method_ = method;
    if (method_ == LinkMethod::ByKey && hasServerTable_) linkByKeys();
    linkByNames();
    set_.Rearrange();
  }

  bool hasLinked() const { return hasLinked_; }
  bool mayOfferOtherWay() const { return hasTried_ && !stopped_ && !hasLinked_ && hasServerTable_; }

 private:
  std::vector<LinkBox*> unlinkedInTableOrder() const {
    std::vector<LinkBox*> boxes;
    for (const DBTableItemBase* table : set_.GetContext().GetTables())
      if (LinkBox* box = set_.FindBoxByTable(table); box && !set_.IsBoxLinked(*box)) boxes.push_back(box);
    return boxes;
  }

  void linkByKeys() {
    const std::vector<LinkBox*> unlinked = unlinkedInTableOrder();
    set_.moveBoxesToEnd(unlinked);
    placed_.clear();
    for (const auto& box : set_.GetBoxes()) placed_.push_back(box.get());
    placed_.resize(placed_.size() - unlinked.size());
    const std::vector<LinkBox*> before = placed_;

    // Each box that is placed brings the boxes that a key connects with it.
    std::vector<LinkBox*> left = unlinked;
    for (size_t next = 0; !left.empty(); ++next) {
      if (next == placed_.size()) {
        placed_.push_back(left.front());
        left.erase(left.begin());
      }
      std::erase_if(left, [&](LinkBox* box) {
        const bool found = linkByAnyKey(*placed_[next], *box);
        if (found) placed_.push_back(box);
        return found;
      });
    }
    // Some of the new tables may connect chains of tables that were there.
    for (LinkBox* from : unlinked)
      for (LinkBox* to : before) linkPair(*from, *to, &SmartLinking::linkByKey);
  }

  bool linkByAnyKey(LinkBox& there, LinkBox& box) {
    return linkPair(there, box, &SmartLinking::linkByKey) || linkPair(box, there, &SmartLinking::linkByKey) ||
           linkPair(there, box, &SmartLinking::linkAgainstKey);
  }

  void linkByNames() {
    const std::vector<LinkBox*> unlinked = unlinkedInTableOrder();
    set_.moveBoxesToEnd(unlinked);
    placed_.clear();
    for (const auto& box : set_.GetBoxes()) placed_.push_back(box.get());
    placed_.resize(placed_.size() - unlinked.size());

    for (LinkBox* box : unlinked) {
      placed_.push_back(box);
      link(*box);
    }
    retryMarked();
    // A table that no link was found for may still be the start of a chain: others can be linked from it.
    while (LinkBox* first = firstMarked()) {
      marked_.erase(first);
      retryMarked();
    }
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
    return std::ranges::any_of(placed_,
                               [&](LinkBox* from) { return linkPair(*from, box, &SmartLinking::linkNames); });
  }

  // The start of a chain is a box that no link leads to. linkNames refuses all others.
  bool linkToAnyStart(LinkBox& box) {
    return std::ranges::any_of(placed_, [&](LinkBox* start) {
      return !marked_.contains(start) && linkPair(box, *start, &SmartLinking::linkNames);
    });
  }

  // While some placement succeeds, others may too.
  void retryMarked() {
    for (bool found = true; found && !stopped_;) {
      found = false;
      for (LinkBox* box : placed_)
        if (marked_.erase(box)) found |= link(*box);
    }
  }

  bool linkPair(LinkBox& from, LinkBox& to, bool (SmartLinking::*way)(LinkBox&, LinkBox&)) {
    if (stopped_ || marked_.contains(&from) || from.GetName() == to.GetName() || !(this->*way)(from, to))
      return false;
    set_.find(from, to)->madeBy = method_;
    return hasLinked_ = true;
  }

  bool linkNames(LinkBox& from, LinkBox& to) {
    if (set_.HasOtherParent(to, &from)) return false;
    if (method_ == LinkMethod::ByKey && haveKeys(from, to)) return false;
    bool found = false;
    for (const LinkedRows& rows : rowsByName(from, to))
      found |= set_.AddLinkPair({&from, rows.fromRow, &to, rows.toRow}, LinkSet::Messages::Hide);
    return found;
  }

  bool linkByKey(LinkBox& from, LinkBox& to) { return linkRows(from, to, rowsByKey(from, to)); }
  bool linkAgainstKey(LinkBox& from, LinkBox& to) {
    std::vector<LinkedRows> key = rowsByKey(to, from);
    for (LinkedRows& rows : key) std::swap(rows.fromRow, rows.toRow);
    return linkRows(from, to, key);
  }

  // All fields of the key or none: a part of it would find records that don't belong together.
  bool linkRows(LinkBox& from, LinkBox& to, const std::vector<LinkedRows>& key) {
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
    for (uint16_t toRow = 0; toRow < to.GetFieldCount(); ++toRow) {
      const DBFieldItemBase* field = to.GetField(toRow);
      const auto fromRow = from.FindRowByName(to.GetFieldName(toRow));
      if (field && fromRow && from.GetField(*fromRow)->GetValueType() == field->GetValueType())
        rows.push_back({*fromRow, toRow});
    }
    return rows;
  }

  static DBTableRecord* recordOf(const LinkBox& box) {  // null when the table has gone
    return box.GetTable() ? box.GetTable()->GetTableRecord() : nullptr;
  }

  // Where that cannot be asked, nothing is linked.
  bool haveKeys(const LinkBox& from, const LinkBox& to) {
    DBTableRecord *fromTable = recordOf(from), *toTable = recordOf(to);
    bool have = false;
    stopped_ |= fromTable && toTable && keys_->HaveKeys(*fromTable, *toTable, have) != 0;
    return have || stopped_;
  }

  // Several foreign keys between two tables mean different things, so the user has to choose.
  std::vector<LinkedRows> rowsByKey(const LinkBox& from, const LinkBox& to) {
    DBTableRecord *fromTable = recordOf(from), *toTable = recordOf(to);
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
  // stopped_: a server could not be asked for its keys, so nothing more is linked.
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
  int16_t& option = GetDatabaseOptions().LinkMethod;
  const bool isByKey = LinkMethod(option) == LinkMethod::ByKey;
  linking.run(isByKey ? LinkMethod::ByKey : LinkMethod::ByName);
  if (otherWay == OtherWay::Never || !linking.mayOfferOtherWay()) return;
  if (QMMessageBoxIds(textId::visualLinkingCaption, isByKey ? textId::askLinkByName : textId::askLinkByKey,
                      MB_YESNO | MB_ICONQUESTION) != IDYES)
    return;
  const LinkMethod other = isByKey ? LinkMethod::ByName : LinkMethod::ByKey;
  linking.run(other);
  if (linking.hasLinked()) option = int16_t(other);
}

void LinkSet::SmartLinkAnew() {
  const std::vector<BoxLink> former = links_;
  const auto method = LinkMethod(GetDatabaseOptions().LinkMethod);
  std::erase_if(links_, [&](const BoxLink& link) { return link.madeBy && *link.madeBy != method; });
  const size_t left = links_.size();
  SmartLinkAll(OtherWay::Offer);
  if (links_.size() == left) links_ = former;
}

}  // namespace vr
