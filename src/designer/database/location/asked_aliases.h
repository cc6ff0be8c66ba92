// Whether the user is asked for the name of each table that gets one.
#pragma once
#include <utility>

#include "framework/options/options_store.h"

namespace vr {

// Asks for names, or does not, for as long as the object lives, whatever the user's options say. The option
// "Aliases" means that tables are named without asking.
class AskedAliases {
 public:
  explicit AskedAliases(bool asked) : before_(std::exchange(GetDatabaseOptions().Aliases, !asked)) {}
  ~AskedAliases() { GetDatabaseOptions().Aliases = before_; }
  AskedAliases(const AskedAliases&) = delete;

 private:
  const bool before_;
};

}  // namespace vr
