/*
 * Completes a parsed dialog layout before it is measured: it gives parts their roles, joins units
 * to their fields, sets distances between rows and says how rows line up. Arranger walks the tree
 * from the inside out, because a block's role and the distances around it depend on the roles of
 * the parts within. Parts refer to their controls by index, so the vector must keep its order;
 * only styles in it are changed. The distance above the closing buttons comes last, since it needs
 * the finished roles and replaces an ordinary distance.
 */
#include "platform/res/arrange.h"

#include <algorithm>
#include <utility>

namespace vr {
namespace {

// Distances in dialog units.
constexpr int kUnitGap = 3;
constexpr int kBelowLabel = 2;
constexpr int kAroundFrame = 5;
constexpr int kAboveClosingButtons = 10;

class Arranger {
 public:
  explicit Arranger(std::vector<ControlTemplate>& controls) : controls_(controls) {}

  // Also called for single controls, which have no rows and just receive their role. Rows come
  // before keepDistance, which reads the roles inside them. A role set beforehand is kept.
  void arrange(LayoutPart& block) {
    for (auto& row : block.rows) arrange(row);
    for (size_t i = 1; i < block.rows.size(); ++i) keepDistance(block.rows[i - 1], block.rows[i]);
    for (auto& side : block.side) arrange(side);
    if (block.role == Role::Other) block.role = roleOf(block);
  }

  // The row with OK or Cancel stands apart from the values that it is about.
  void setClosingButtonsApart(LayoutPart& dialog) const {
    if (dialog.rows.size() < 2) return;
    bool closes = false;
    for (auto& place : dialog.rows.back().places) {
      const LayoutPart& part = place[0];
      if (part.role == Role::Label || part.isBlock) return;  // an ordinary row, even with OK in it
      if (part.role != Role::Button) continue;
      const ControlTemplate& button = controls_[size_t(part.control)];
      // The default button counts too, so a dialog closed by a button with another id gets the
      // same distance.
      closes |= button.id == kOk || button.id == kCancel || button.style & StyleDefault;
    }
    if (closes) dialog.rows.end()[-2].below = kAboveClosingButtons;
  }

 private:
  static constexpr uint16_t kOk = 1, kCancel = 2;

  // The order counts: joinUnits can turn two places into one, and both the line-up and the test
  // for a part alone in its row must see the result.
  void arrange(LayoutRow& row) {
    for (auto& place : row.places) {
      for (auto& part : place) arrange(part);
      hideLaterAlternatives(place);
    }
    joinUnits(row);
    row.lineUp = lineUpOf(row);
    if (row.places.size() > 1) return;
    for (auto& part : row.places[0]) {  // Alone in its row, a space that fills grows down, not across.
      if (isSpace(part)) part.growsDown = std::exchange(part.across, Across::Keep) == Across::Grow;
      if (kindOf(part) == ControlKind::Text) part.wraps |= row.align == Align::Left;
    }
  }

  static bool isSpace(const LayoutPart& part) { return part.control < 0 && !part.isBlock; }
  // Spaces and blocks have no control, and their negative index must not reach controls_. As Group
  // they are neither text nor input.
  ControlKind kindOf(const LayoutPart& part) const {
    return part.control < 0 ? ControlKind::Group : controls_[size_t(part.control)].kind;
  }
  bool isInput(const LayoutPart& part) const {
    constexpr ControlKind kInputs[] = {ControlKind::Edit,  ControlKind::Combo, ControlKind::DropList,
                                       ControlKind::Date,  ControlKind::Time,  ControlKind::Slider,
                                       ControlKind::List,  ControlKind::Tree,  ControlKind::Table,
                                       ControlKind::Custom};
    return std::ranges::count(kInputs, kindOf(part));
  }

  Role roleOf(const LayoutPart& part) const {
    if (part.control < 0) return roleOfBlock(part);
    const ControlTemplate& control = controls_[size_t(part.control)];
    // Comes before the kind, so a check box or radio button that looks like a button is treated as
    // one.
    if (control.style & StylePushLike) return Role::Button;
    switch (control.kind) {
      case ControlKind::Text: return control.style & StyleBorder ? Role::Other : Role::Label;
      case ControlKind::Picture: return Role::Label;
      case ControlKind::Check:
      case ControlKind::Radio: return Role::Choice;
      case ControlKind::Button: return Role::Button;
      case ControlKind::Group:
      case ControlKind::Tab: return Role::Frame;
      default: return Role::Other;
    }
  }
  // A column of frames or buttons has an edge that one sees, as a frame has. One row is like one control.
  static Role roleOfBlock(const LayoutPart& block) {
    // The first row that does not begin with a space decides. Two rows of check boxes make a
    // Column, two rows of buttons a Frame, and a single row with a button stays Other.
    for (auto& row : block.rows) {
      const LayoutPart& first = row.places[0][0];
      if (isSpace(first)) continue;
      if (block.rows.size() == 1 && first.role != Role::Frame) return Role::Other;
      bool hasEdge =
          first.role == Role::Frame || first.role == Role::Button || first.role == Role::PictureButton;
      return hasEdge ? Role::Frame : Role::Column;
    }
    return Role::Other;
  }

  // Sets the space under `above`. The label rule goes first, so a lone text stays close to the
  // input below it even where a frame or column stands beside that input. If no rule fits, the
  // distance stays as it was.
  void keepDistance(LayoutRow& above, const LayoutRow& below) const {
    auto hasBlock = [](const LayoutRow& row) {
      return std::ranges::any_of(row.places, [](auto& place) {
        return place[0].role == Role::Frame || place[0].role == Role::Column;
      });
    };
    if (above.places.size() == 1 && kindOf(above.places[0][0]) == ControlKind::Text &&
        isInput(below.places[0][0])) {
      above.below = kBelowLabel;
    } else if (hasBlock(above) || hasBlock(below)) {
      above.below = kAroundFrame;
    }
  }

  // Alternatives share one place, and the first that shows anything keeps it. If the first is
  // hidden by its own style and the second is visible, the second stays and a third is hidden. A
  // space counts as shown.
  void hideLaterAlternatives(const std::vector<LayoutPart>& place) {
    bool taken = false;
    for (auto& alternative : place) {
      bool shown = isSpace(alternative);
      forEachPartWithin(alternative, [&](const LayoutPart& part) {
        if (part.control < 0) return;
        uint32_t& style = controls_[size_t(part.control)].style;
        if (taken) style |= StyleHidden;
        shown |= !(style & StyleHidden);
      });
      taken |= shown;
    }
  }

  // "edit w40 text "cm"": the unit belongs to its edit, and the arrows of a spin control do. A text before
  // another input is that one's label.
  void joinUnits(LayoutRow& row) {
    for (size_t i = 1; i < row.places.size(); ++i) {
      ControlKind kind = kindOf(row.places[i][0]);
      bool spin = kind == ControlKind::Spin;
      // In "Width", edit, "cm" the last text follows an input and has no input after it, so it
      // joins the edit. In edit, "to", edit it stays apart. A text that grows is no unit.
      bool unit = kind == ControlKind::Text && row.places[i][0].across != Across::Grow &&
                  (i + 1 == row.places.size() || !isInput(row.places[i + 1][0]));
      if ((!spin && !unit) || !isInput(row.places[i - 1][0])) continue;
      if (spin) controls_[size_t(row.places[i][0].control)].style |= StyleAutoSpin;
      LayoutRow inner;
      inner.gap = spin ? 0 : kUnitGap;
      inner.places.push_back(std::move(row.places[i - 1]));
      inner.places.push_back(std::move(row.places[i]));
      row.places[i - 1].clear();
      row.places[i - 1].push_back(blockOf(std::move(inner)));
      row.places.erase(row.places.begin() + std::ptrdiff_t(i));
      // The next place has moved to this index, so the loop looks at it again.
      --i;
    }
  }

  // A check box or radio button before a field or a picture button is that one's label.
  LineUp lineUpOf(const LayoutRow& row) const {
    const LayoutPart& first = row.places[0][0];
    if (row.alone || row.align != Align::Left || first.isBlock) return LineUp::Alone;
    if (first.role == Role::Button || first.role == Role::PictureButton) return LineUp::Buttons;
    if (row.places.size() == 1) return LineUp::Alone;
    if (first.role == Role::Choice)
      return row.places[1][0].role == Role::Choice ? LineUp::Choices : LineUp::Labels;
    return isSpace(first) || kindOf(first) == ControlKind::Text ? LineUp::Labels : LineUp::Inputs;
  }

  std::vector<ControlTemplate>& controls_;
};

}  // namespace

// Wraps one row as a part, so that it can stand in a place of another row.
LayoutPart blockOf(LayoutRow row) {
  LayoutPart block;
  block.isBlock = true;
  block.across = Across::Take;
  block.rows.push_back(std::move(row));
  return block;
}

// `controls` must be the list that the parts' indices refer to; hidden and spin styles are written
// into it.
void arrangeDialog(LayoutPart& dialog, std::vector<ControlTemplate>& controls) {
  Arranger arranger(controls);
  arranger.arrange(dialog);
  arranger.setClosingButtonsApart(dialog);
}

}  // namespace vr
