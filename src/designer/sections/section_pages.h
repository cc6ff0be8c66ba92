// The pages of the Section Expert with the options of a line: Common, and for sections Color. What the user
// changes is in the options at once.
#pragma once
#include "designer/format/format_rows.h"
#include "report/bands/section_layout.h"
#include "report/formats/section_options.h"

namespace vr {

// Details in several columns. Those of a report of labels are fixed: it always has them.
struct DetailColumns {
  bool on = false;
  bool fixed = false;
  SectionLayoutRecord layout;
};

class VSectionCommonPage : public FormatRowsPage {
 public:
  // `whenSwitched` hears that the user has chosen other columns.
  VSectionCommonPage(const FormulaOwner&, DetailColumns&, std::function<void()> whenSwitched);
  // The options must live until other ones are shown. Those of the details as a whole come with the columns.
  void Show(RDSectionOptions&, bool isDetailArea);

 private:
  void OnRowChanged(uint16_t control) override;
  void UpdateControls() override;

  DetailColumns& columns_;
  const std::function<void()> whenSwitched_;
  RDSectionOptions* options_ = nullptr;
  bool isDetailArea_ = false;
};

class VSectionColorPage : public FormatRowsPage {
 public:
  explicit VSectionColorPage(const FormulaOwner&);
  void Show(RDSectionOptions&);

 private:
  void UpdateControls() override;
};

}  // namespace vr
