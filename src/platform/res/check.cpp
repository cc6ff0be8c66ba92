#include "platform/res/check.h"

#include <bitset>

#include "platform/base/ascii.h"
#include "platform/res/layout.h"

namespace vr {
namespace {

std::string nameOf(const ControlTemplate& control) {
  return control.id == 0xFFFF ? "\"" + control.text + "\"" : std::to_string(control.id);
}

class PlaceCheck {
 public:
  explicit PlaceCheck(const DialogTemplate& dialog) : controls_(dialog.controls) {
    check(dialog.rules->dialog, {0, 0, dialog.units.cx, dialog.units.cy});
  }
  std::vector<std::string> faults;

 private:
  using Controls = std::vector<const ControlTemplate*>;

  Controls check(const LayoutPart& part, Rect around) {  // answers the part's controls
    Controls all;
    if (part.control >= 0) {
      auto& control = controls_[size_t(part.control)];
      if (control.units.empty() || control.units.intersected(around) != control.units)
        faults.push_back("control " + nameOf(control) + " leaves its dialog or frame");
      around = control.units;
    }
    auto add = [&](const std::vector<LayoutPart>& place) {
      Controls here;
      for (auto& inner : place) {
        Controls found = check(inner, around);
        here.insert(here.end(), found.begin(), found.end());
      }
      for (auto* control : here)
        for (auto* other : all)
          if (!control->units.intersected(other->units).empty())
            faults.push_back("controls " + nameOf(*other) + " and " + nameOf(*control) + " overlap");
      all.insert(all.end(), here.begin(), here.end());
    };
    for (auto& row : part.rows)
      for (auto& place : row.places) add(place);
    add(part.side);
    if (part.control >= 0) all.push_back(&controls_[size_t(part.control)]);
    return all;
  }
  const std::vector<ControlTemplate>& controls_;
};

}  // namespace

std::vector<std::string> misplacedControls(const DialogTemplate& dialog) {
  return dialog.rules ? PlaceCheck(dialog).faults : std::vector<std::string>();
}

std::vector<std::string> picturesMissingFor(const DialogTemplate& dialog, const Resources& resources) {
  std::vector<std::string> faults;
  for (auto& control : dialog.controls) {
    std::string_view name =
        control.kind == ControlKind::Picture ? std::string_view(control.text) : pictureNameOf(control.text);
    if (!name.empty() &&
        !resources.file(control.style & StyleIcon ? FileKind::Icon : FileKind::Picture, name))
      faults.push_back("the picture " + std::string(name) + " is missing");
  }
  return faults;
}

std::string placeholderFault(std::string_view text, TextForm form) {
  constexpr unsigned kMost = 10;
  std::bitset<kMost + 1> used;
  for (size_t i = text.find('%'); form != TextForm::Plain && i < text.size(); i = text.find('%', i)) {
    if (++i < text.size() && text[i] == '%') {
      ++i;
    } else if (form == TextForm::C) {
      i = std::min(text.find_first_not_of("0123456789.-+l", i), text.size());
      if (i == text.size() || std::string_view("sdiuxXcfg").find(text[i]) == std::string_view::npos)
        return "a \"%\" begins no placeholder of C; a percent sign is \"%%\", or the text \"plain\"";
    } else {
      unsigned number = 0;
      for (; i < text.size() && isAsciiDigit(text[i]) && number <= kMost; ++i)
        number = number * 10 + unsigned(text[i] - '0');
      if (!number || number > kMost)
        return "a \"%\" has no number from 1 to 10; a percent sign is \"%%\", or the text \"plain\" or \"c\"";
      used.set(number);
    }
  }
  for (unsigned n = 1; n < kMost; ++n)
    if (used[n + 1] && !used[n]) return "%" + std::to_string(n + 1) + " stands without %" + std::to_string(n);
  return {};
}

}  // namespace vr
