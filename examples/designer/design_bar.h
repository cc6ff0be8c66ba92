// The tool bar: buttons for the commands that have a picture, and boxes with the font of what is selected.
#pragma once
#include <functional>
#include <optional>

#include "platform/com/font.h"
#include "platform/window/controls.h"
#include "viewer/bar_with_boxes.h"

class DesignBar : public BarWithBoxes {
 public:
  enum Id : uint16_t { kBar = 1105, kFontName, kFontSize };

  using CWnd::Create;
  void Create(vr::CWnd& frame);
  void ShowFont(const std::optional<vr::FONTDESC>&);  // nothing: what is selected has none
  std::function<void(const std::string&)> onFontName;
  std::function<void(int points)> onFontSize;
  bool PreTranslateMessage(const vr::Msg&) override;

 protected:
  intptr_t OnMessage(const vr::Msg&) override;

 private:
  void takeTypedSize();

  vr::CComboBox names_, sizes_;
  std::optional<vr::FONTDESC> shown_;
};
