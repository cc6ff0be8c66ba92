// The pages that a grouping sheet shows for groups in specified order: the named groups, and what becomes of
// all others. Both work on the sheet's draft.
#pragma once
#include "designer/controls/drop_down_picks.h"
#include "designer/grouping/named_group_controls.h"
#include "framework/dialogs/property_sheet.h"

namespace vr {

class RVGroupingFieldSheet;

class SpecifiedOrderPage : public QMPropertyPage {
 public:
  explicit SpecifiedOrderPage(RVGroupingFieldSheet& sheet) : QMPropertyPage(16540), sheet_(sheet) {}
  bool PreTranslateMessage(const Msg&) override;

 private:
  // clang-format off
  enum : uint16_t { kEdit = 16991, kNew = 16992, kDelete = 16994, kValue = 17064, kGroups = 17065, kUp = 17069,
                    kDown = 17070 };
  // clang-format on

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
  explicit OthersPage(RVGroupingFieldSheet& sheet) : QMPropertyPage(16539), sheet_(sheet) {}

 private:
  enum : uint16_t { kDiscard = 17059, kTogether = 17060, kName = 17061, kOwnGroups = 17062 };

  void DoDataExchange(CDataExchange&) override;
  void UpdateControls() override;
  intptr_t OnMessage(const Msg&) override;

  RVGroupingFieldSheet& sheet_;
};

}  // namespace vr
