// The Highlighting Expert gives a field's object an ordered list of conditions, and colours and a border for
// each:
//
//   VHighlightingExpertDialog expert(object, parent);
//   if (expert.DoModal() == IDOK)
//     document.ConfirmAndSubmitCommand(
//         std::make_unique<HighlightingCommand>(document, object, expert.GetConditions()));
#pragma once
#include "designer/common/field_browse_list.h"
#include "designer/controls/filtered_edits.h"
#include "designer/format/colour_combo.h"
#include "designer/format/format_sample.h"
#include "designer/format/objects/highlight_list.h"
#include "framework/dialogs/dialog.h"

namespace vr {

class VHighlightingExpertDialog : public QMDialog {
 public:
  VHighlightingExpertDialog(const RDFieldObject&, CWnd* parent);
  const std::vector<HighlightCondition>& GetConditions() const {
    return conditions_;
  }  // the first that holds wins

 protected:
  bool OnInitDialog() override;
  void DoDataExchange(CDataExchange&) override;
  void UpdateControls() override;
  intptr_t OnMessage(const Msg&) override;
  void OnOK() override;

 private:
  // One of the two values: it is typed, or chosen where the field's values are known.
  struct ValueField {
    VFilteredComboEdit edit{MinusSign::Allowed, DecimalSign::OfUser};
    VFilteredComboBox combo{MinusSign::Allowed, DecimalSign::OfUser};
  };

  void offerValues();
  void offerColours();
  bool changeEdited(const Msg&);
  HighlightCondition& edited();
  HighlightCondition selectedCondition() const;
  HighlightCondition newCondition() const;
  bool isNewSelected() const { return selected_ == conditions_.size(); }

  void select(size_t row);
  void remove();
  void removeAll();
  void move(int step);
  int rowAt(Point onScreen) const;
  void drop(const VFieldDrag&);
  bool complete(size_t row);

  const HighlightLook own_;
  const std::vector<HighlightCondition> before_;
  std::vector<HighlightCondition> conditions_;
  size_t selected_ = conditions_.size();
  FormatSample sample_;

  VHighlightConditionList list_{conditions_, own_};
  VFieldBrowseList values_;
  ValueField fields_[2];
  bool choosesValues_ = false;
  VColorComboBox fontColours_, backColours_;
  FormatSampleView sampleView_;
};

}  // namespace vr
