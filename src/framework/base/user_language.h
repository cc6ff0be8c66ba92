// What depends on the user's language, whatever the country.
#pragma once
#include "platform/system/locale.h"

namespace vr {

// Japanese has fonts and font sizes of its own.
inline bool isUserLanguageJapanese() {
  constexpr LCID kPrimaryLanguage = 0x3FF, kJapanese = 0x11;
  return (userLocale() & kPrimaryLanguage) == kJapanese;
}

}  // namespace vr
