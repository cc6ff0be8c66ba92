// The link diagram's window: a box for each table, and lines between linked fields.
//
//   VLinkDiagramWnd diagram_{*this, report, [this] { UpdateControls(); }};
//
//   diagram_.Create(), PlaceOver(kFrame, diagram_);
//   diagram_.ReloadDiagram();
//   if (auto e = diagram_.Save()) ...
//
// Tables, links and places are those of its LinkSet. After each change of them it shows what the set holds.
#pragma once
#include "designer/linking/diagram/table_box.h"
#include "designer/linking/diagram/tables_prompt.h"
#include "framework/controls/balloon_help.h"

namespace vr {

class RDReportDefinition;

class VLinkDiagramWnd final : public TWindowObject {
 public:
  // The host is the parent of its dialogs, and hears of each change of tables, links and selection.
  VLinkDiagramWnd(CWnd& host, RDReportDefinition&, std::function<void()> onChange);
  ~VLinkDiagramWnd() override;
  std::string_view GetClassName() const override { return "VRW::LINKDIAGRAM"; }

  RDReportDefinition& GetReport() const { return report_; }
  LinkSet& GetLinks() { return links_; }

  void ReloadDiagram();
  // Writes the links and the places of the boxes. After a failure the report is as it was.
  ErrorCode Save();

  // False after an index was deleted: the host then refuses Cancel until the links are saved.
  bool IsClean() const { return links_.IsClean(); }
  bool HasBoxes() const { return !links_.GetBoxes().empty(); }
  bool HasLinks() const { return !links_.GetLinks().empty(); }
  bool HasSelection() const { return selected_.has_value(); }
  bool AnyServerTable() const;  // Only these can be linked by key.

  // ---- What the user does by the host's buttons, by menus and keys
  void ChooseTables();
  void LocateTable();
  void Rearrange();
  void SmartLinkAll();
  void ClearAllLinks();
  void AddTable();            // from a file
  void AddTableSecondMode();  // from a server
  // The following commands do nothing without a selected link.
  void EditLinkOptions();
  void DeleteSelectedPair();
  void RemoveSelectedLink();
  void ReverseSelectedLink();
  void DescribeFromTable();
  void DescribeToTable();

  // ---- The selected link
  void SelectPair(const FieldPair&);
  void ClearSelection() { setSelection({}); }

  // ---- For the boxes. Points are on the screen.
  void MoveBox(VLinkTableBox&, Point pressed);  // until the button is released
  void SizeBox(VLinkTableBox&, Point pressed);
  void ShowSizingPointer(CWnd& frame, Point inFrame);
  void LinkDroppedField(const VFieldListItem&, LinkBox& to, uint16_t toRow);
  void ShowTableDescription(LinkBox&, int row);
  void BrowseField(LinkBox&, int row);
  void AddIndexToBox(LinkBox&);
  void AutoScroll();  // towards the mouse, while it is outside
  VLinkTableBox* FindWindow(const LinkBox*) const;

  // What a table, a field or a line there has to say; else empty.
  std::string GetTip(Point onScreen) const;

  // Scrolls to the table. It may flash, and then all others are hidden for a moment.
  void LocateBox(LinkBox&, bool flash);

  bool PreTranslateMessage(const Msg&) override;

 private:
  // The commands of its menus (50048 and 50049 in res/menus.res).
  enum : uint16_t {
    kDeletePair = 2101,  // the selected pair of linked fields
    kEditOptions = 2102,
    kRemoveLink = 2103,
    kReverseLink = 2104,
    kChooseTables = 2200,
    kLocate = 2201,
    kRearrange = 2202,
    kSmartLink = 2203,
    kAddTable = 2204,
    kAddTableSecondMode = 2205,  // in no menu
    kClearLinks = 2206,
  };

  void SetupWindow() override;
  void Paint(CDC&, Rect invalid) override;
  intptr_t OnMessage(const Msg&) override;
  bool onKey(uint16_t key);
  bool onCommand(uint16_t command);  // of its menus
  void onPress(Point);
  void showMenu(Point inClient);

  // ---- Boxes and places. `diagram` points are those of LinkBox::place.
  void showBoxes();  // a window for each box of the set, at its place
  void showAll();    // after the set has changed
  void updateScrollRanges();
  Point scrolledBy() const;
  void track(VLinkTableBox&, Point pressed, uint32_t style);
  void addTables(bool fromFiles);

  // ---- Selection
  const BoxLink* selectedLink() const;
  void setSelection(std::optional<FieldPair>);
  void highlight(bool on);
  // Shows a link that LinkSet is just trying to make, while the user is told about it; nothing: it is over.
  void selectTried(std::optional<LinkPairPosition>);
  std::optional<LinkPairPosition> lineAt(Point inClient) const;
  // Clears the selection, and changes the pair that was selected. If `change` answers false, the pair is
  // still there and is selected again.
  void changeSelected(const std::function<bool(const FieldPair&)>&);

  // ---- Tips, blinking and flashing
  void showTip();
  void blink();  // the selected line, once
  void restartTipTimer();
  void onTimer(uint32_t timer);
  void drawFlash(CDC&) const;
  void endFlash();

  CWnd& host_;
  RDReportDefinition& report_;
  const std::function<void()> onChange_;
  LinkSet links_;
  std::vector<std::unique_ptr<VLinkTableBox>> boxes_;
  std::optional<FieldPair> selected_;
  VLinkTablesPrompt prompt_{*this};
  std::unique_ptr<BalloonHelpWnd> tip_;
  bool blinks_ = false;  // The selected line looks like the others.
  struct Flash {
    LinkBox* box = nullptr;
    int looksLeft = 0;  // with the present one; the odd ones are coloured
  } flash_;
};

}  // namespace vr
