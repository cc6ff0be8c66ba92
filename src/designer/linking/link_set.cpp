/*
 * Keeps the links of the diagram as pairs of rows between boxes, and changes them on trial. A
 * change is made in links_ first, then checked by building a table link for the context, and taken
 * back if the check fails. The Messages argument decides whether the user hears why. Indexes are
 * attached and deleted through the context at once, and the numbers held by the links and boxes
 * are then moved to match.
 */
#include "designer/linking/link_set.h"

#include <algorithm>
#include <unordered_set>

#include "framework/app/message.h"
#include "platform/window/message_box.h"
#include "text_ids.h"

namespace vr {
namespace {

// Answers false so that a refusal can be told and returned in one expression.
bool tellUser(uint32_t text, uint32_t icon) {
  QMMessageBoxIds(textId::visualLinkingCaption, text, MB_OK | icon);
  return false;
}

}  // namespace

LinkSet::LinkSet(std::unique_ptr<LinkContext> context) : context_(std::move(context)) {
  UpdateExtents();
}

LinkSet::~LinkSet() = default;

void LinkSet::show(std::optional<LinkPairPosition> tried) const {
  if (onTrying) onTrying(tried);
}

// ---- Finding

const BoxLink* LinkSet::FindLink(const LinkBox& from, const LinkBox& to) const {
  const auto found =
      std::ranges::find_if(links_, [&](const BoxLink& link) { return link.from == &from && link.to == &to; });
  return found == links_.end() ? nullptr : &*found;
}

BoxLink* LinkSet::find(const LinkBox& from, const LinkBox& to) {
  return const_cast<BoxLink*>(FindLink(from, to));
}

// The position holds only until links_ or the pairs of that link change.
std::optional<LinkPairPosition> LinkSet::FindPair(const FieldPair& wanted) const {
  const BoxLink* link = FindLink(*wanted.from, *wanted.to);
  if (!link) return {};
  const auto pair = std::ranges::find(link->pairs, LinkedRows{wanted.fromRow, wanted.toRow});
  if (pair == link->pairs.end()) return {};
  return LinkPairPosition{size_t(link - links_.data()), size_t(pair - link->pairs.begin())};
}

bool LinkSet::PathExists(const LinkBox& from, const LinkBox& to) const {
  if (IsRoot(to)) return false;
  // Follows links from parent to child. Each box is opened once, so the search ends even if the
  // links run in a circle.
  std::unordered_set<const LinkBox*> seen = {&from};
  std::vector<const LinkBox*> open = {&from};
  while (!open.empty()) {
    const LinkBox* box = open.back();
    open.pop_back();
    for (const BoxLink& link : links_) {
      if (link.from != box) continue;
      // Asked before the box is checked against those seen, so a path from a box back to itself is
      // found too.
      if (link.to == &to) return true;
      if (seen.insert(link.to).second) open.push_back(link.to);
    }
  }
  return false;
}

// With a null parent, any link to the box counts.
bool LinkSet::HasOtherParent(const LinkBox& box, const LinkBox* parent) const {
  return std::ranges::any_of(links_,
                             [&](const BoxLink& link) { return link.to == &box && link.from != parent; });
}

bool LinkSet::IsBoxLinked(const LinkBox& box) const {
  return std::ranges::any_of(links_,
                             [&](const BoxLink& link) { return link.from == &box || link.to == &box; });
}

bool LinkSet::IsRowLinkedAsTo(const LinkBox& box, uint16_t row) const {
  return std::ranges::any_of(links_, [&](const BoxLink& link) {
    return link.to == &box && std::ranges::count(link.pairs, row, &LinkedRows::toRow);
  });
}

// A box without links is a starting point as well. The order is that of boxes_.
std::vector<LinkBox*> LinkSet::CollectStartingPoints() const {
  std::unordered_set<const LinkBox*> children;
  for (const BoxLink& link : links_) children.insert(link.to);
  std::vector<LinkBox*> roots;
  for (const auto& box : boxes_)
    if (!children.contains(box.get())) roots.push_back(box.get());
  return roots;
}

// ---- Changing

void LinkSet::addPair(const FieldPair& added) {
  BoxLink* link = find(*added.from, *added.to);
  if (!link) {
    // Links from one box share their lookup type, so a new one takes it from the first sibling, or
    // is parallel if it has none. SetLinkOptions keeps the same rule.
    const auto sibling = std::ranges::find(links_, added.from, &BoxLink::from);
    const DBLookupType shared = sibling == links_.end() ? DBLookupType::Parallel : sibling->lookupType;
    link = &links_.emplace_back(BoxLink{.from = added.from, .to = added.to, .lookupType = shared});
  }
  const LinkedRows rows = {added.fromRow, added.toRow};
  if (std::ranges::count(link->pairs, rows)) return;
  // Pairs stay sorted by their to-row, with equals in order of arrival: among to-rows 0, 2, 2, 5 a
  // new 2 goes to position 3.
  link->pairs.insert(std::ranges::upper_bound(link->pairs, rows.toRow, {}, &LinkedRows::toRow), rows);
}

void LinkSet::removePair(const FieldPair& removed) {
  const auto found = FindPair(removed);
  if (!found) return;
  BoxLink& link = links_[found->link];
  link.pairs.erase(link.pairs.begin() + ptrdiff_t(found->pair));
  // A link without pairs is not kept. Positions of later links move down by one.
  if (link.pairs.empty()) links_.erase(links_.begin() + ptrdiff_t(found->link));
}

bool LinkSet::AddLinkPair(const FieldPair& added, Messages messages) {
  const bool tells = messages == Messages::Show;
  if (links_.size() >= kMostLinks) return tells && tellUser(textId::tooManyLinks, MB_ICONSTOP);
  const BoxLink* link = FindLink(*added.from, *added.to);
  if (link && link->pairs.size() >= kMostLinkedFields)
    return tells && tellUser(textId::tooManyLinkedFields, MB_ICONSTOP);
  if (FindPair(added)) return true;
  if (!added.from->GetField(added.fromRow) || !added.to->GetField(added.toRow)) return false;

  // The pair must be in place before the check, because ValidateLink reads it from links_. The
  // diagram can show it meanwhile, while messages are open.
  addPair(added);
  if (tells) show(FindPair(added));
  const bool isValid = ValidateLink(*added.from, *added.to, messages);
  if (!isValid)
    removePair(added);
  else
    find(*added.from, *added.to)->madeBy.reset();
  // Ends the showing of the tried pair, whether it stayed or not.
  if (tells) show();
  return isValid;
}

bool LinkSet::RemovePairChecked(const FieldPair& removed) {
  if (!FindPair(removed)) return false;
  // Removing the last pair erases the link itself, so the whole list is copied to bring it back at
  // its old position.
  std::vector<BoxLink> former = links_;
  removePair(removed);
  if (BoxLink* rest = find(*removed.from, *removed.to)) rest->madeBy.reset();
  if (ValidateLink(*removed.from, *removed.to, Messages::Hide)) return true;
  links_ = std::move(former);
  return false;
}

bool LinkSet::RemoveLink(const LinkBox& from, const LinkBox& to) {
  const BoxLink* link = FindLink(from, to);
  if (link) links_.erase(links_.begin() + (link - links_.data()));
  return link != nullptr;
}

bool LinkSet::ReverseLink(LinkBox& from, LinkBox& to, Messages messages) {
  const BoxLink* link = FindLink(from, to);
  if (!link) return false;
  std::vector<BoxLink> former = links_;
  // Copied, because RemoveLink destroys the link that the pointer leads to.
  const std::vector<LinkedRows> pairs = link->pairs;
  RemoveLink(from, to);
  // The first pair makes a fresh link if there is none in this direction. It does not inherit the
  // index, partial match or join type of the old one, and its lookup type follows the siblings of
  // its new from-box.
  for (const LinkedRows& rows : pairs) addPair({&to, rows.toRow, &from, rows.fromRow});
  if (messages == Messages::Show) show();
  if (ValidateLink(to, from, messages)) return true;
  links_ = std::move(former);
  if (messages == Messages::Show) show();
  return false;
}

void LinkSet::SetLinkOptions(const BoxLink& edited) {
  for (BoxLink& link : links_) {
    // The lookup type goes to each link from this box; the other options go only to the edited
    // link.
    if (link.from != edited.from) continue;
    link.lookupType = edited.lookupType;
    if (link.to != edited.to) continue;
    link.index = edited.index;
    link.partialMatch = edited.partialMatch;
    link.joinType = edited.joinType;
    link.madeBy.reset();
  }
}

bool LinkSet::ClearAllLinks() {
  if (QMMessageBoxIds(textId::visualLinkingCaption, textId::askRemoveAllLinks,
                      MB_YESNO | MB_DEFBUTTON2 | MB_ICONQUESTION) != IDYES)
    return false;
  links_.clear();
  return true;
}

// ---- Checking

std::unique_ptr<DBTableLink> LinkSet::ToTableLink(const BoxLink& link) const {
  std::unique_ptr<DBTableLink> made = context_->NewLink();
  made->fromTable = link.from->GetTable();
  made->toTable = link.to->GetTable();
  made->indexNumber = link.index;
  made->partialMatch = link.partialMatch;
  made->lookupType = link.lookupType;
  made->joinType = link.joinType;
  for (const LinkedRows& rows : link.pairs) {
    DBFieldItemBase *from = link.from->GetField(rows.fromRow), *to = link.to->GetField(rows.toRow);
    // Pairs that have lost a field are left out, so the link is checked with those that remain.
    // Null means that none did.
    if (!from || !to) continue;
    made->fromFields.push_back(from);
    made->toFields.push_back(to);
  }
  return made->fromFields.empty() ? nullptr : std::move(made);
}

bool LinkSet::checkLink(BoxLink& link, Messages messages) const {
  const std::unique_ptr<DBTableLink> made = ToTableLink(link);
  if (!made) return false;
  // A hidden check takes the chosen index as binding and leaves the link as it is. Only when
  // messages are shown may the index be given up.
  if (messages == Messages::Hide || !link.index) return made->Validate(messages);
  if (made->Validate()) return true;
  // The chosen index does not serve, so the link is tried without one. If that works, the link
  // loses its number and the user is told; if not, the second check gives the message.
  made->indexNumber.reset();
  if (!made->Validate(messages)) return false;
  link.index.reset();
  tellUser(textId::linkIndexSwitched, MB_ICONINFORMATION);
  return true;
}

bool LinkSet::ValidateLink(const LinkBox& from, const LinkBox& to, Messages messages) {
  BoxLink* link = find(from, to);
  // No link is a valid state, which lets RemovePairChecked take away the last pair.
  if (!link) return true;
  if (!checkLink(*link, messages)) return false;
  const bool tells = messages == Messages::Show;
  // The link is already in the list, so a path back closes a circle: with A to B and B to C, a new
  // link C to A finds the path from A to C. Several parents, by contrast, only bring a warning.
  if (PathExists(to, from)) return tells && tellUser(textId::linkCycle, MB_ICONSTOP);
  if (tells && HasOtherParent(to, &from)) tellUser(textId::severalLinkPaths, MB_ICONEXCLAMATION);
  return true;
}

// ---- Indexes

std::vector<uint16_t> LinkSet::CollectIndexesUsed(const LinkBox& box) const {
  std::vector<uint16_t> numbers;
  for (const BoxLink& link : links_) {
    if (link.to != &box) continue;
    std::optional<uint16_t> index = link.index;
    if (!index) {
      const std::unique_ptr<DBTableLink> made = ToTableLink(link);
      // A link without a fixed index still uses one, so the check is run to learn its number.
      if (made && made->Validate()) index = made->indexNumber;  // the one that it has chosen
    }
    if (index && !std::ranges::count(numbers, *index)) numbers.push_back(*index);
  }
  return numbers;
}

bool LinkSet::AddIndex(LinkBox& box, CWnd* owner) {
  DBTableItemBase* table = box.GetTable();
  if (!table) return false;
  auto countOwn = [&] {
    return table->GetTableRecord() ? table->GetTableRecord()->OwnIndexes().size() : 0;
  };
  // Numbers from here on belong to the engine's indexes and move up. With 2 own indexes before and
  // 4 after, a link with index 3 gets 5, and one with index 1 stays.
  const size_t before = countOwn();
  if (!context_->AttachIndex(owner, *table)) return false;
  // The new ones stand before those that the engine has made.
  for (BoxLink& link : links_)
    if (link.to == &box && link.index && *link.index >= before) *link.index += uint16_t(countOwn() - before);
  noteIndexes();
  return true;
}

bool LinkSet::DeleteIndex(LinkBox& box, uint16_t index) {
  if (!box.GetTable()) return false;
  // indexesNoted is one above the highest number noted, so lower numbers may be in use even if no
  // link names them. Such a deletion is asked about first; any other goes on as if the answer were
  // no.
  const bool mayBeUsed = index < box.indexesNoted;
  const int answer = mayBeUsed ? QMMessageBoxIds(textId::visualLinkingCaption, textId::askAcceptLinksFirst,
                                                 MB_YESNOCANCEL | MB_ICONQUESTION)
                               : IDNO;
  if (answer != IDYES && answer != IDNO) return false;
  // An error code other than 0 means failure, and the links are then left untouched.
  if (context_->DeleteIndex(*box.GetTable(), index)) return false;
  for (BoxLink& link : links_) {
    // Deleting 2 clears a link that has 2, turns 4 into 3 and leaves 1 alone.
    if (link.to != &box || !link.index || *link.index < index) continue;
    if (*link.index == index)
      link.index.reset();
    else
      --*link.index;
  }
  if (!mayBeUsed) return true;
  // The noted numbers above the deleted one have moved down, so the bound drops by one too.
  --box.indexesNoted;
  indexDeleted_ = true;
  // A failure is told when the user confirms the diagram, which stays open until then.
  if (answer == IDYES) static_cast<void>(WriteLinksToReport());
  return true;
}

// Links to a box with indexes 0 and 3 give 4, so 0 to 3 count as noted. Links without a fixed
// index add nothing, and the reset first lets a bound shrink.
void LinkSet::noteIndexes() {
  for (const auto& box : boxes_) box->indexesNoted = 0;
  for (const BoxLink& link : links_)
    if (link.index) link.to->indexesNoted = std::max(link.to->indexesNoted, uint16_t(*link.index + 1));
}

}  // namespace vr
