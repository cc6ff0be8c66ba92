// The named objects of a document, found by their names in any letter case. Each object keeps its own name,
// so the table holds nothing but hashes and pointers: a report may have a hundred thousand objects.
#pragma once
#include <cstdint>
#include <string_view>
#include <vector>

namespace vr {

class QMNamedObjectWithProxy;

class NameTable {
 public:
  // An object keeps its name as long as it is in the table. Answers whose the name is now: that object's, or
  // that of one which had it before.
  QMNamedObjectWithProxy& Add(QMNamedObjectWithProxy&);
  bool Remove(const QMNamedObjectWithProxy&);                 // Answers false if it was not there.
  QMNamedObjectWithProxy* Find(std::string_view name) const;  // null when nobody has the name

  template <class Visit>
  void ForEach(Visit visit) const {
    for (const Cell& cell : cells_)
      if (cell.object) visit(*cell.object);
  }

 private:
  struct Cell {
    size_t hash = 0;
    QMNamedObjectWithProxy* object = nullptr;
  };
  // Where the name is, or the free cell where it would be. There must be cells.
  size_t placeOf(std::string_view name, size_t hash) const;
  size_t next(size_t place) const { return (place + 1) & (cells_.size() - 1); }
  void grow();

  // A power of two, at most half of them taken. An object stands at its hash, or behind it without a gap.
  std::vector<Cell> cells_;
  size_t count_ = 0;
};

}  // namespace vr
