// The form text in which the host development environment keeps a designer:
//
//   VERSION 5.00
//   Begin {78E93846-85FD-11D0-8487-00A0C90DC8A9} SalesReport
//      Caption         =   "All ""big"" sales"
//      NumSections     =   1
//      SectionCode0    =   4
//      BeginProperty Section0 {6B1F0E27-8C94-4D03-B2A5-F3E07A9C1D48}
//         Object.Height   =   570
//         Object.Visible  =   0   'False
//      EndProperty
//   End
//
// What follows a value on its line is a comment. Lines that are none of these are passed over. Files are
// written in code page 1252, or with a byte order mark in UTF-8.
#pragma once
#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace vr {

// The designer as a whole, or one of its properties that has values of its own.
struct DsrBlock {
  std::string name, classId;
  std::map<std::string, std::string, std::less<>> values;  // as they stand behind "="
  std::vector<DsrBlock> blocks;

  // Where there is no value, these answer the other one. What is no number counts as 0.
  std::string Text(std::string_view key, std::string_view otherwise = {}) const;
  int32_t Number(std::string_view key, int32_t otherwise = 0) const;
  double Real(std::string_view key, double otherwise) const;
  bool Flag(std::string_view key, bool otherwise = false) const;

  const DsrBlock* Find(std::string_view name) const;  // null when there is none
  // The blocks that this word and a number name, by their numbers. That many count, from the first number on.
  std::map<int32_t, const DsrBlock*> List(std::string_view word, int32_t first, int32_t count) const;
};

// Answers nothing when the text has no designer, or ends before it does.
std::optional<DsrBlock> DsrReadForm(std::string_view file);
// Reads a form from a file. A file that cannot be read throws CFileException.
std::optional<DsrBlock> DsrReadFormFile(const std::string& path);

}  // namespace vr
