// The pages that a grouping sheet shows for groups in specified order: the named groups, and what becomes of
// all others. Both work on the sheet's draft.
#pragma once
#include "designer/controls/drop_down_picks.h"
#include "designer/grouping/named_group_controls.h"
#include "dialogs/grouping.h"
#include "framework/dialogs/property_sheet.h"

namespace vr {

class RVGroupingFieldSheet;

class SpecifiedOrderPage : public QMPropertyPage {
 public:
  explicit SpecifiedOrderPage(RVGroupingFieldSheet& sheet) : QMPropertyPage(kTemplate), sheet_(sheet) {}
  bool PreTranslateMessage(const Msg&) override;

 private:
  using enum specifiedOrderPage::Id;

  bool OnInitDialog() override;
  bool OnSetActive() override;
  void DoDataExchange(CDataExchange&) override;
  void UpdateControls() override;
  intptr_t OnMessage(const Msg&) override;

  void load();  // from the draft

  RVGroupingFieldSheet& sheet_;
  NamedGroupControls groups_{this, kValue, kGroups};  // the draft's
  DropDownPicks picks_{kValue};
};

class OthersPage : public QMPropertyPage {
 public:
  explicit OthersPage(RVGroupingFieldSheet& sheet) : QMPropertyPage(kTemplate), sheet_(sheet) {}

 private:
  using enum othersPage::Id;

  void DoDataExchange(CDataExchange&) override;
  void UpdateControls() override;
  intptr_t OnMessage(const Msg&) override;

  RVGroupingFieldSheet& sheet_;
};

}  // namespace vr
