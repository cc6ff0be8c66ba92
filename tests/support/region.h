// The user's region, for as long as a test wants another one.
#pragma once
#include <cstdlib>

#include "platform/system/locale.h"

class UserRegion {
 public:
  explicit UserRegion(const char* name) { use(name); }  // "de_DE"
  ~UserRegion() { use("C.UTF-8"); }
  UserRegion(const UserRegion&) = delete;

 private:
  static void use(const char* name) {
    setenv("LC_ALL", name, 1);
    vr::reloadRegionalSettings();
  }
};
