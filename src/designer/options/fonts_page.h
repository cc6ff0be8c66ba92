// The page "Fonts": those of new objects.
#pragma once
#include "designer/options/options_page.h"
#include "framework/options/options_store.h"

namespace vr {

class VFontsOptionsPage : public OptionsPage {
 public:
  VFontsOptionsPage();

 private:
  intptr_t OnMessage(const Msg&) override;
  void chooseFont(NewObjectFont&);

  NewObjectOptions& newObjects_;
};

}  // namespace vr
