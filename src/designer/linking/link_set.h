// The link diagram without its window: the boxes of the tables, and the links between their fields.
//
//   LinkSet set(std::make_unique<ReportLinkContext>(database));
//   bool needsTables = set.ReloadDiagram();
//   set.AddLinkPair({orders, 2, customers, 0}, Messages::Show);
//   if (auto e = set.FinishDiagram()) ...  // It is still open.
//
// A window draws it, moves the boxes by their `place`, and passes the mouse on. It says in `look` how its
// boxes look, and gets `onTrying`. Nothing of the report changes before the links are written, except that
// indexes are attached and deleted at once.
#pragma once
#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <vector>

#include "designer/linking/link_box.h"
#include "designer/linking/link_context.h"
#include "designer/linking/link_line.h"

namespace vr {

inline constexpr size_t kMostLinks = 255, kMostLinkedFields = 10;

// The values of the option "LinkMethod". By key, names serve tables that have no foreign keys.
enum class LinkMethod : int16_t { ByName, ByKey };

struct LinkedRows {
  uint16_t fromRow = 0, toRow = 0;
  bool operator==(const LinkedRows&) const = default;
};

struct BoxLink {
  LinkBox *from = nullptr, *to = nullptr;
  std::vector<LinkedRows> pairs;  // by their to-rows

  std::optional<uint16_t> index;  // of the to-table
  bool partialMatch = false;
  DBLookupType lookupType = DBLookupType::Parallel;
  SQLJoinType joinType = SQLJoinType::Equal;

  std::optional<LinkMethod> madeBy;  // Smart linking has made it in this way, and the user has left it so.
};

// One field of a box, and the field of another box that it is linked to.
struct FieldPair {
  LinkBox* from = nullptr;
  uint16_t fromRow = 0;
  LinkBox* to = nullptr;
  uint16_t toRow = 0;
  bool operator==(const FieldPair&) const = default;
};

// A pair by its position. It is good until the links change.
struct LinkPairPosition {
  size_t link = 0, pair = 0;
  bool operator==(const LinkPairPosition&) const = default;
};

class LinkSet {
 public:
  using Messages = DBTableLink::Messages;

  explicit LinkSet(std::unique_ptr<LinkContext>);
  ~LinkSet();
  LinkSet(const LinkSet&) = delete;

  LinkContext& GetContext() const { return *context_; }
  LinkBoxLook look;
  // Shows the links as they are now, with this pair as the selected one, while the user may be told about it.
  std::function<void(std::optional<LinkPairPosition>)> onTrying;

  // ---- Filling and writing

  // Gives each table that was shown before its box again, and new tables too if there are at most 10; then
  // loads the links, and links new tables if the user's options say so. Answers whether the user is to choose
  // tables.
  bool ReloadDiagram();
  void LoadLinksFromReport();
  // All links are written, or none: then the answer says why.
  ErrorCode WriteLinksToReport();
  // Also warns of several starting points.
  ErrorCode ApplyLinks();
  // The user has confirmed. After a failure everything is as it was. Only tests call it: the diagram's window
  // calls ApplyLinks.
  ErrorCode FinishDiagram();
  // Not while an index has been deleted and the links were not written since: Cancel and Escape are refused
  // then. If the diagram ends all the same, the report has its former links.
  bool IsClean() const { return !indexDeleted_; }

  // ---- Boxes

  const std::vector<std::unique_ptr<LinkBox>>& GetBoxes() const { return boxes_; }
  LinkBox* FindBoxByTable(const DBTableItemBase*) const;
  LinkBox* FindBoxByName(std::string_view) const;
  LinkBox* FindBoxOfField(const DBFieldItemBase&) const;

  enum TableChoice : uint8_t { AllTables = 1, ShownTables = 2, RemovedTables = 4, NewTables = 8 };
  // The tables that one of these describes.
  LinkContext::Tables CollectTables(uint8_t choices) const;
  LinkBox& AddBox(DBTableItemBase&);  // at the place that the table remembers, or else at the free one
  // The user has removed these from the diagram. Their links go too.
  void RemoveBoxes(std::span<LinkBox* const>);
  void RememberPlaces();  // The tables keep those of their boxes.
  void CloseAllBoxes();   // and remember their places

  // ---- Links. Where they may show messages, false says that the user knows why.

  const std::vector<BoxLink>& GetLinks() const { return links_; }
  const BoxLink* FindLink(const LinkBox& from, const LinkBox& to) const;
  std::optional<LinkPairPosition> FindPair(const FieldPair&) const;
  // Whether the pair is linked now.
  bool AddLinkPair(const FieldPair&, Messages);
  // Refuses to leave a link that is not valid.
  bool RemovePairChecked(const FieldPair&);
  bool RemoveLink(const LinkBox& from, const LinkBox& to);
  // A reversed link has the options of a new one. If it cannot be, the former link stays as it is.
  bool ReverseLink(LinkBox& from, LinkBox& to, Messages);
  // Changes the options of the link between these boxes, and not its pairs. Other links from the same box
  // take its lookup type.
  void SetLinkOptions(const BoxLink&);
  bool ClearAllLinks();  // asks first
  // May exchange the link's index for another one.
  bool ValidateLink(const LinkBox& from, const LinkBox& to, Messages);

  // A link between boxes as a link between their tables; null when it has no fields.
  std::unique_ptr<DBTableLink> ToTableLink(const BoxLink&) const;

  bool PathExists(const LinkBox& from, const LinkBox& to) const;
  // Whether a link leads to the box from any other one than `parent`, which may be null.
  bool HasOtherParent(const LinkBox&, const LinkBox* parent) const;
  bool IsRoot(const LinkBox& box) const { return !HasOtherParent(box, nullptr); }
  bool IsBoxLinked(const LinkBox&) const;
  bool IsRowLinkedAsTo(const LinkBox&, uint16_t row) const;
  std::vector<LinkBox*> CollectStartingPoints() const;

  // ---- Indexes

  // The numbers of those that serve links to the box.
  std::vector<uint16_t> CollectIndexesUsed(const LinkBox&) const;
  // Whether the user has attached an index file.
  bool AddIndex(LinkBox&, CWnd* owner);
  // May ask whether the links are to be written at once. False: the index is still there.
  bool DeleteIndex(LinkBox&, uint16_t index);

  // ---- Places

  LinkLine GetLine(const BoxLink&, const LinkedRows&) const;
  std::optional<LinkPairPosition> HitTest(Point) const;  // the first line there
  // Puts each box to the right of the one that it is linked from.
  void Rearrange();
  // Called after boxes were moved or sized.
  void UpdateExtents();
  Rect GetExtents() const { return extents_; }
  void MoveAllBoxes(Point by);

  // Links the tables that have no link, by foreign keys or by their fields' names, as the user's options say.
  // When that finds nothing, it may offer the other way.
  enum class OtherWay { Offer, Never };
  void SmartLinkAll(OtherWay);
  // The same for who has chosen a way: it replaces the links that smart linking has made in the other one.
  void SmartLinkAnew();

 private:
  friend class SmartLinking;

  BoxLink* find(const LinkBox& from, const LinkBox& to);
  void addPair(const FieldPair&);
  void removePair(const FieldPair&);
  bool checkLink(BoxLink&, Messages) const;
  void show(std::optional<LinkPairPosition> tried = {}) const;
  void loadLink(const DBTableLink&);
  void noteIndexes();
  void removeBoxesIf(const std::function<bool(const LinkBox&)>&);
  LinkBox& boxOf(DBTableItemBase&);
  void moveBoxesToEnd(const std::vector<LinkBox*>&);

  const std::unique_ptr<LinkContext> context_;
  std::vector<std::unique_ptr<LinkBox>> boxes_;
  std::vector<BoxLink> links_;
  bool indexDeleted_ = false;
  Rect extents_;
  Point freePlace_;
};

}  // namespace vr
