// The array and the ordered map of the utility library.
#pragma once
#include <algorithm>
#include <initializer_list>
#include <map>
#include <optional>
#include <vector>

namespace vr {

// The caller keeps indexes below the size, and positions at most at it.
template <class T>
class MXArray {
 public:
  MXArray() = default;
  MXArray(std::initializer_list<T> elements) : elements_(elements) {}

  int GetSize() const { return int(elements_.size()); }
  T GetAt(int index) const { return elements_[index]; }
  T& ElementAt(int index) { return elements_[index]; }
  auto begin() const { return elements_.begin(); }
  auto end() const { return elements_.end(); }

  // Answers the index of the new element.
  int Add(T element) {
    elements_.push_back(std::move(element));
    return GetSize() - 1;
  }
  void InsertAt(int position, int count, const T& value) {
    elements_.insert(elements_.begin() + position, size_t(std::max(count, 0)), value);
  }
  void SetSize(int size, const T& fill = {}) { elements_.resize(std::max(size, 0), fill); }
  void Reserve(int size) { elements_.reserve(std::max(size, 0)); }
  void RemoveAll() { elements_ = std::vector<T>(); }

 private:
  std::vector<T> elements_;
};

template <class Key, class Value>
class MXMap {
 public:
  // Walks the entries in the order of their keys. The map may change meanwhile; it must outlive the walk.
  class Iterator {
   public:
    explicit Iterator(const MXMap& map) : map_(map) {}
    // Answers false when no entry is left.
    bool Next(Key& key, Value& value) {
      auto next = last_ ? map_.entries_.upper_bound(*last_) : map_.entries_.begin();
      if (next == map_.entries_.end()) return false;
      last_ = key = next->first;
      value = next->second;
      return true;
    }

   private:
    const MXMap& map_;
    std::optional<Key> last_;
  };

  virtual ~MXMap() = default;

  // An entry with an equal key is replaced, the key's spelling too.
  void SetAt(Key key, Value value) {
    entries_.erase(key);
    entries_.emplace(std::move(key), std::move(value));
  }
  // Answers false, and leaves the value alone, if there is no such key.
  bool Lookup(const Key& key, Value& value) const {
    auto found = entries_.find(key);
    if (found == entries_.end()) return false;
    value = found->second;
    return true;
  }
  virtual void RemoveAll() { entries_.clear(); }

 private:
  std::map<Key, Value> entries_;
};

}  // namespace vr
