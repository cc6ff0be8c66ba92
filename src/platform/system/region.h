// The settings of one locale, as gathered from the system's locale data and the user's own replacements.
#pragma once
#include <array>
#include <atomic>
#include <memory>
#include <mutex>
#include <unordered_map>

#include "platform/system/locale.h"

struct UCollator;

namespace vr {

struct Region {
  std::string name;  // The name of the locale data that serve for dates and for comparing.
  std::string collation;
  LCID id = 0;
  std::unordered_map<uint32_t, std::string> items;
  std::array<std::string, 12> monthsInDates;  // "2 января", where the month alone is "январь"
  std::string era;

  const std::string& item(uint32_t i) const;
  const UCollator* collator(bool withCase) const;
  // By byte, where a character stands in the alphabet, from 1. Only of ASCII characters that have one place
  // whatever ASCII character follows them; 0 for all others.
  using Ranks = std::array<uint8_t, 256>;
  const Ranks& plainRanks() const;
  Region() = default;
  Region(const Region&) = delete;
  ~Region();

 private:
  mutable std::mutex opening_;
  mutable std::atomic<UCollator*> collators_[2] = {};  // made when first asked for
  mutable std::once_flag ranking_;
  mutable Ranks ranks_ = {};
};

std::shared_ptr<const Region> regionOf(LCID);  // null for one that nobody knows
uint32_t regionVersion();                      // It changes whenever the settings are read anew.

}  // namespace vr
