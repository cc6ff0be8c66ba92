// The page "Data Source Defaults" of the user's default settings: where databases are looked for, and which
// files the dialogs offer.
#pragma once
#include "designer/options/options_page.h"

namespace vr {

class VDataSourceDefaultsPage : public OptionsPage {
 public:
  VDataSourceDefaultsPage();

 private:
  intptr_t OnMessage(const Msg&) override;
};

}  // namespace vr
