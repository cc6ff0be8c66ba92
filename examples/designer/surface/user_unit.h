// The unit in which the user measures.
#pragma once
#include <cstdint>
#include <string>

struct UserUnit {
  int32_t twips;
  int marks;  // in each unit of a ruler
  const char* name;

  static UserUnit now();
  std::string text(int32_t length) const;  // twips; "2.54"
};
