/*
 * A hash table with open addressing: an object whose cell is taken goes to the next free one,
 * around the end if need be. The names are read from the objects themselves, so a name must not
 * change while its object is in the table. Half of the cells stay free, which is what ends each
 * search.
 */
#include "framework/objects/name_table.h"

#include <functional>
#include <string>

#include "framework/objects/proxy.h"
#include "platform/system/locale.h"

namespace vr {
namespace {

size_t hashOfName(std::string_view name) {
  // Lower case comes first, so that names which count as equal have equal hashes.
  return std::hash<std::string>()(toLower(name));
}

}  // namespace

QMNamedObjectWithProxy& NameTable::Add(QMNamedObjectWithProxy& object) {
  // An empty table passes this test too (0 >= 0) and gets its first 16 cells; the ninth object
  // makes them 32.
  if (count_ >= cells_.size() / 2) grow();
  const std::string& name = object.GetStoredName();
  const size_t hash = hashOfName(name);
  Cell& cell = cells_[placeOf(name, hash)];
  if (!cell.object) {
    cell = {hash, &object};
    ++count_;
  }
  return *cell.object;
}

bool NameTable::Remove(const QMNamedObjectWithProxy& object) {
  // Another object of the same name stays. Find also copes with a table without cells, which
  // placeOf cannot.
  if (Find(object.GetStoredName()) != &object) return false;
  size_t free = placeOf(object.GetStoredName(), hashOfName(object.GetStoredName()));
  // Objects that follow without a gap move up, unless they would then stand before the place of their hash.
  const size_t mask = cells_.size() - 1;
  for (size_t place = next(free); cells_[place].object; place = next(place)) {
    const size_t home = cells_[place].hash & mask;
    // With the gap at 5, an object at 6 whose home is 6 stays (0 < 1), while one whose home is 5
    // moves (1 < 1 fails). The mask keeps the distances right across the end of the table.
    if (((place - home) & mask) < ((place - free) & mask)) continue;
    cells_[free] = cells_[place];
    free = place;
  }
  cells_[free] = {};
  --count_;
  return true;
}

QMNamedObjectWithProxy* NameTable::Find(std::string_view name) const {
  return cells_.empty() ? nullptr : cells_[placeOf(name, hashOfName(name))].object;
}

size_t NameTable::placeOf(std::string_view name, size_t hash) const {
  size_t place = hash & (cells_.size() - 1);
  for (; const QMNamedObjectWithProxy* object = cells_[place].object; place = next(place))
    if (cells_[place].hash == hash && toLower(object->GetStoredName()) == toLower(name)) break;
  return place;
}

void NameTable::grow() {
  constexpr size_t kFewest = 16;
  std::vector<Cell> before(std::max(2 * cells_.size(), kFewest));
  cells_.swap(before);
  for (const Cell& cell : before) {
    if (!cell.object) continue;
    // The names are known to differ, so the stored hashes are enough to place them.
    size_t place = cell.hash & (cells_.size() - 1);
    while (cells_[place].object) place = next(place);
    cells_[place] = cell;
  }
}

}  // namespace vr
