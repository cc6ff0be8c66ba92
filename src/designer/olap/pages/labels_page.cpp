// Labels: which sliced dimensions the heading of the grid names, and where it stands.
#include <algorithm>

#include "designer/common/measurement.h"
#include "designer/olap/expert/expert_page.h"
#include "dialogs/olap-grid-expert.h"
#include "olap/cubes/slice_condition.h"
#include "platform/window/controls.h"
#include "platform/window/wait_cursor.h"

namespace vr {
namespace {

// This is the page "Labels", whatever its name says: styles have pages of their own.
class VOLAPStylePage : public VOLAPExpertPage {
 public:
  VOLAPStylePage(CWnd* expert, OLAPGridExpertData& data) : VOLAPExpertPage(kTemplate, expert, data) {}
  ErrorCode RefreshPage() override;

 private:
  using enum olapLabelsPage::Id;
  // Ties each radio button to a placement. DDX_Radio uses the table in both directions.
  static constexpr ChoiceOf<int32_t> kPlacements[] = {
      {kNowhere, OLAPItemEntry::None}, {kAbove, OLAPItemEntry::Above}, {kLeft, OLAPItemEntry::Left}};

  void DoDataExchange(CDataExchange&) override;
  void UpdateControls() override;
  intptr_t OnMessage(const Msg&) override;
  ErrorCode ApplyPage() override;

  // Opens the cube. A failure keeps the page from being shown, or left.
  ErrorCode connect() const;
  void showLists(int slice, int label);  // and selects these rows, or else the last ones
  void add();
  void addAll();
  void remove();
  void moveBy(int steps);

  // Together with labels_ this is the page's working copy. RefreshPage fills both from the choice,
  // and ApplyPage writes them back.
  OLAPItemEntry heading_;  // without its dimensions, whose names follow
  std::vector<std::string> labels_;
};

ErrorCode VOLAPStylePage::connect() const {
  const CWaitCursor wait;
  // The connection is dropped on return; what counts is whether the cube can be opened at all.
  ComPtr<IOlapConnection> connection;
  return data().GetCube()->Connect(connection);
}

// ---- What is shown

ErrorCode VOLAPStylePage::RefreshPage() {
  // Comes first, so that after a failure the page's working copy is still the old one.
  if (auto e = connect()) return e;
  const OLAPItemEntry& heading = data().choice().heading;
  heading_.placement = heading.placement;
  heading_.verticalSpacing = heading.verticalSpacing;
  heading_.horizontalSpacing = heading.horizontalSpacing;
  labels_.clear();
  // The cast relies on the heading holding nothing but dimension fields, which is what ApplyPage
  // puts there.
  for (const FieldReference& field : heading.dimensions)
    labels_.push_back(static_cast<const RDOlapDimensionFieldDefinition&>(*field).GetDimensionName());
  // Brings the placement and the spacings to the controls. DoDataExchange does not handle the two
  // lists, so showLists has to follow.
  UpdateData(false);
  showLists(0, 0);
  // The focus goes to the labels only if every slice is already a label, since the list of slices
  // would then have no row to select.
  const bool hasOnlyLabels = selectedRow(kSlices) < 0 && selectedRow(kLabels) >= 0;
  control(hasOnlyLabels ? kLabels : kSlices).SetFocus();
  return 0;
}

// Fills both lists anew from labels_ and the choice. The left one shows the slices that are not
// labels, so a removed label turns up there again in its old order without being put back.
void VOLAPStylePage::showLists(int slice, int label) {
  auto &slices = control<CListBox>(kSlices), &labels = control<CListBox>(kLabels);
  slices.ResetContent();
  labels.ResetContent();
  for (const auto& condition : data().choice().slices)
    if (!std::ranges::count(labels_, condition->GetDimensionName()))
      slices.AddString(condition->GetDimensionName());
  for (const std::string& dimension : labels_) labels.AddString(dimension);
  // Limits the row to the last one: if row 2 was the last of three and goes, row 1 is selected.
  // For an empty list this gives -1, which selects nothing.
  slices.SetCurSel(std::min(slice, slices.GetCount() - 1));
  labels.SetCurSel(std::min(label, labels.GetCount() - 1));
  // Selecting by code sends no notification, so the buttons are updated here.
  UpdateControls();
}

void VOLAPStylePage::DoDataExchange(CDataExchange& x) {
  // 1440 twips are one inch.
  constexpr int32_t kWidestSpacing = 1440;  // twips
  const auto exchange = [&](uint16_t edit, uint16_t unit, int32_t& spacing) {
    DDX_MeasurementUnit(x, unit);
    DDX_Measurement(x, edit, spacing);
    // The range is checked on saving only, so a wider spacing that is already stored can still be
    // shown.
    if (x.save) DDV_MeasurementRange(x, spacing, 0, kWidestSpacing);
  };
  DDX_Radio(x, heading_.placement, kPlacements);
  exchange(kVertical, kVerticalUnit, heading_.verticalSpacing);
  exchange(kHorizontal, kHorizontalUnit, heading_.horizontalSpacing);
}

void VOLAPStylePage::UpdateControls() {
  const int label = selectedRow(kLabels);
  enable(kAdd, selectedRow(kSlices) >= 0);
  enable(kAddAll, control<CListBox>(kSlices).GetCount() > 0);
  enable(kRemove, label >= 0);
  enable(kRemoveAll, !labels_.empty());
  // moveBy does not check its rows and depends on these two conditions. With three labels, Down is
  // enabled for rows 0 and 1.
  enable(kUp, label > 0);
  enable(kDown, label >= 0 && size_t(label) + 1 < labels_.size());
}

// ---- What the user does

intptr_t VOLAPStylePage::OnMessage(const Msg& m) {
  switch (m.key()) {
    case command(kAdd):
    case command(kSlices, LBN_DBLCLK): add(); return 0;
    case command(kAddAll): addAll(); return 0;
    case command(kRemove):
    case command(kLabels, LBN_DBLCLK): remove(); return 0;
    case command(kRemoveAll):
      labels_.clear();
      showLists(0, 0);
      return 0;
    case command(kUp): moveBy(-1); return 0;
    case command(kDown): moveBy(1); return 0;
  }
  return VOLAPExpertPage::OnMessage(m);
}

void VOLAPStylePage::add() {
  const int slice = selectedRow(kSlices);
  if (slice < 0) return;
  labels_.push_back(control<CListBox>(kSlices).GetText(slice));
  // Keeps the row number on the left, so the slice that moves up into it is selected and repeated
  // adding goes down the list. On the right the new label is selected.
  showLists(slice, int(labels_.size()) - 1);
}

void VOLAPStylePage::addAll() {
  const auto& slices = control<CListBox>(kSlices);
  // The list box is not refilled before showLists, so its rows stay put while labels_ grows.
  for (int i = 0; i < slices.GetCount(); ++i) labels_.push_back(slices.GetText(i));
  showLists(0, int(labels_.size()) - 1);
}

void VOLAPStylePage::remove() {
  const int label = selectedRow(kLabels);
  if (label < 0) return;
  labels_.erase(labels_.begin() + label);
  // The label that moves up into the gap is selected, or the new last one.
  showLists(selectedRow(kSlices), label);
}

void VOLAPStylePage::moveBy(int steps) {
  const int label = selectedRow(kLabels);
  // Both rows must exist, which UpdateControls sees to by means of the buttons. The selection then
  // follows the moved label.
  std::swap(labels_[size_t(label)], labels_[size_t(label + steps)]);
  showLists(selectedRow(kSlices), label + steps);
}

// ---- What is kept

ErrorCode VOLAPStylePage::ApplyPage() {
  // Checked before anything is written, so a cube that cannot be opened leaves the choice
  // unchanged.
  if (auto e = connect()) return e;
  OlapGridChoice& choice = data().choice();
  OLAPItemEntry heading = {heading_.placement, heading_.verticalSpacing, heading_.horizontalSpacing, {}};
  // Each label must name a slice of the choice, as the result of FindSlice is used directly. The
  // fields go into a local heading that replaces the old one in a single step.
  for (const std::string& dimension : labels_)
    heading.dimensions.emplace_back(nullptr, FindSlice(choice.slices, dimension)->GetDimensionField());
  choice.heading = std::move(heading);
  return 0;
}

}  // namespace

VWizardPageDialog* makeOlapLabelsPage(CWnd* expert, OLAPGridExpertData& data) {
  return new VOLAPStylePage(expert, data);
}

}  // namespace vr
