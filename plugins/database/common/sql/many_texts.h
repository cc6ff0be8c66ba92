// A set of texts of any number: as many as fit into the memory for them, and the others in a temporary file.
#pragma once
#include <memory>
#include <string_view>

#include "plugins/database/common/sql/known_texts.h"

struct sqlite3;
struct sqlite3_stmt;

namespace vr::sql {

class ManyTexts {
 public:
  // Answers whether the text is new. Throws Failure when the disk is full.
  bool add(std::string_view text);

 private:
  void openFile();

  KnownTexts inMemory_;
  std::unique_ptr<sqlite3, int (*)(sqlite3*)> file_{nullptr, nullptr};  // once the memory is full
  std::unique_ptr<sqlite3_stmt, int (*)(sqlite3_stmt*)> insertion_{nullptr, nullptr};
};

}  // namespace vr::sql
