// The system's maps. The type of the values tells who owns them: a map of unique_ptr deletes what is replaced
// or left in it, a map of plain pointers or numbers owns nothing.
#pragma once
#include <cstdint>
#include <list>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <type_traits>
#include <unordered_map>
#include <utility>

namespace vr {

// A value leaves the map before it is deleted, so that nobody finds half an object.
template <class K, class V>
class QMMap {
  using Key = std::conditional_t<std::is_same_v<K, std::string>, std::string_view, K>;  // to look up with
  struct Hash : std::hash<Key> {
    using is_transparent = void;
  };
  static auto lent(const V& value) {
    if constexpr (requires { value.get(); })
      return value.get();
    else
      return value;
  }

 public:
  using Lent = decltype(lent(std::declval<V>()));  // a plain pointer for an owning one

  QMMap() = default;
  QMMap(QMMap&&) noexcept = default;
  QMMap& operator=(QMMap&&) noexcept = default;
  ~QMMap() { RemoveAll(); }

  int32_t GetCount() const { return int32_t(entries_.size()); }
  bool IsEmpty() const { return entries_.empty(); }
  bool Contains(Key key) const { return entries_.contains(key); }
  bool Lookup(Key key, Lent& value) const {
    auto found = entries_.find(key);
    if (found != entries_.end()) value = lent(found->second);
    return found != entries_.end();
  }
  Lent Lookup(Key key) const {  // Answers null or 0 if the key is not there.
    Lent value{};
    Lookup(key, value);
    return value;
  }

  void SetAt(K key, V value) { std::swap(entries_[std::move(key)], value); }
  V RemoveKey(Key key) {  // Hands the value back; null or 0 if it was not there.
    auto found = entries_.find(key);
    return found == entries_.end() ? V{} : std::move(entries_.extract(found).mapped());
  }
  void RemoveAll() { std::exchange(entries_, {}); }

  // Pairs of key and value, in no particular order.
  auto begin() const { return entries_.begin(); }
  auto end() const { return entries_.end(); }

 private:
  std::unordered_map<K, V, Hash, std::equal_to<>> entries_;
};

template <class V = void*>
using QMPtrToPtrMap = QMMap<const void*, V>;
using QMPtrToWordMap = QMMap<const void*, uint16_t>;
template <class V = void*>
using QMStringToPtrMap = QMMap<std::string, V>;
template <class V = void*>
using QMWordToPtrMap = QMMap<uint16_t, V>;

// Owns objects that are found by a key and listed in an order. Only a test uses it.
template <class T>
class QMOrderedStringMap {
 public:
  using CompareFunction = bool (*)(const T& listed, const T& added);  // true: the added one stands before

  explicit QMOrderedStringMap(CompareFunction compare = nullptr) : compare_(compare) {}
  // Answers the function from before. What is listed already stays where it is.
  CompareFunction SetCompareFunction(CompareFunction compare) { return std::exchange(compare_, compare); }

  int32_t GetCount() const { return objects_.GetCount(); }
  bool IsEmpty() const { return objects_.IsEmpty(); }
  T* Lookup(std::string_view key) const { return objects_.Lookup(key); }

  // Replaces what the key had. The object goes before the first one that it stands before, else to the end.
  // False without a compare function: then it is found by its key, but not listed.
  bool SetAtSorted(std::string key, std::unique_ptr<T> object) {
    std::unique_ptr<T> replaced = RemoveKey(key);
    T* added = object.get();
    objects_.SetAt(key, std::move(object));
    if (!compare_) return false;
    auto place = list_.begin();
    while (place != list_.end() && !compare_(**place, *added)) ++place;
    places_.SetAt(std::move(key), list_.insert(place, added));
    return true;
  }
  std::unique_ptr<T> RemoveKey(std::string_view key) {  // Hands the object back; null if it was not there.
    if (auto place = places_.RemoveKey(key)) list_.erase(*place);
    return objects_.RemoveKey(key);
  }
  void RemoveAll() {
    places_.RemoveAll();
    list_.clear();
    objects_.RemoveAll();
  }

  // The listed objects, as plain pointers.
  auto begin() const { return list_.begin(); }
  auto end() const { return list_.end(); }

 private:
  CompareFunction compare_;
  QMStringToPtrMap<std::unique_ptr<T>> objects_;
  std::list<T*> list_;
  QMMap<std::string, std::optional<typename std::list<T*>::iterator>> places_;
};

}  // namespace vr
