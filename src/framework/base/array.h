// The system's lists. A place in a list is written At{i}, so that no call can mix it up with an element:
//
//   names.InsertAt(At{0}, "Total");
//
// A full memory throws, as everywhere; guarded() makes it a code.
#pragma once
#include <algorithm>
#include <cstdint>
#include <initializer_list>
#include <memory>
#include <string>
#include <utility>
#include <vector>

namespace vr {

class QMObject;

struct At {
  int32_t index;
  explicit constexpr At(int32_t i) : index(i) {}
};
inline constexpr int32_t kNotFound = -1;

// Values, or pointers to objects that belong to somebody else.
template <class T>
class QMArray {
 public:
  QMArray() = default;
  QMArray(std::initializer_list<T> items) : items_(items) {}

  int32_t GetSize() const { return int32_t(items_.size()); }
  bool IsEmpty() const { return items_.empty(); }
  T& operator[](int32_t i) { return items_[size_t(i)]; }
  const T& operator[](int32_t i) const { return items_[size_t(i)]; }
  T& ElementAt(int32_t i) { return (*this)[i]; }
  const T& GetAt(int32_t i) const { return (*this)[i]; }
  T* GetData() { return items_.data(); }
  const T* GetData() const { return items_.data(); }

  void Add(T item) { items_.push_back(std::move(item)); }
  void InsertAt(At at, T item) {  // appends at -1 and past the end
    bool inside = at.index >= 0 && at.index < GetSize();
    items_.insert(inside ? items_.begin() + at.index : items_.end(), std::move(item));
  }
  void SetAt(At at, T item) { (*this)[at.index] = std::move(item); }
  void SetAtGrow(At at, T item) {
    if (at.index >= GetSize()) SetSize(at.index + 1);
    SetAt(at, std::move(item));
  }
  void SetSize(int32_t size) { items_.resize(size_t(size)); }  // new items are 0, empty or null
  void Copy(const QMArray& other) { items_ = other.items_; }
  void FreeExtra() { items_.shrink_to_fit(); }

  void RemoveAt(int32_t i) { items_.erase(items_.begin() + i); }
  bool Remove(const T& item) {  // Removes the first that is equal. Answers false if there is none.
    int32_t i = Find(item);
    if (i != kNotFound) RemoveAt(i);
    return i != kNotFound;
  }
  void RemoveAll() { items_.clear(); }

  int32_t Find(const T& item) const {  // Answers kNotFound if it is not there.
    auto i = std::find(items_.begin(), items_.end(), item);
    return i == items_.end() ? kNotFound : int32_t(i - items_.begin());
  }
  int32_t FindIndex(const T& item) const { return Find(item); }
  bool Contains(const T& item) const { return Find(item) != kNotFound; }

  // For lists of objects: answers the first for which IsEqual holds, or null.
  T FindEqual(const QMObject* o) const {
    for (T item : items_)
      if (item->IsEqual(o)) return item;
    return nullptr;
  }
  bool ContainsEqual(const QMObject* o) const { return FindEqual(o) != nullptr; }

  auto begin() { return items_.begin(); }
  auto end() { return items_.end(); }
  auto begin() const { return items_.begin(); }
  auto end() const { return items_.end(); }
  bool operator==(const QMArray&) const = default;

 private:
  std::vector<T> items_;
};

using QMStringArray = QMArray<std::string>;
using QMWordArray = QMArray<uint16_t>;
using QMDWordArray = QMArray<uint32_t>;
using QMByteArray = QMArray<uint8_t>;
template <class T = QMObject>
using QMPtrArray = QMArray<T*>;

struct DWordPair {
  uint32_t first = 0, second = 0;
  bool operator==(const DWordPair&) const = default;
};
// Nothing here uses it.
class QMDWordPairArray : public QMArray<DWordPair> {
 public:
  using QMArray::QMArray;
  void GetPair(int32_t i, uint32_t& first, uint32_t& second) const {
    first = (*this)[i].first;
    second = (*this)[i].second;
  }
  void SetPair(At at, uint32_t first, uint32_t second) { SetAt(at, {first, second}); }
  void InsertPair(At at, uint32_t first, uint32_t second) { InsertAt(at, {first, second}); }
  void AddPair(uint32_t first, uint32_t second) { Add({first, second}); }
  void RemovePair(int32_t i) { RemoveAt(i); }
};

// Objects that belong to the list. Each leaves it before it is deleted, so that nobody finds half an object.
template <class T = QMObject>
class QMOwnerArray {
 public:
  QMOwnerArray() = default;
  QMOwnerArray(QMOwnerArray&&) noexcept = default;
  QMOwnerArray& operator=(QMOwnerArray&& o) noexcept {
    DeleteAll();
    items_ = std::move(o.items_);
    return *this;
  }
  ~QMOwnerArray() { DeleteAll(); }

  int32_t GetSize() const { return int32_t(items_.size()); }
  bool IsEmpty() const { return items_.empty(); }
  T* operator[](int32_t i) const { return items_[size_t(i)].get(); }
  T* GetAt(int32_t i) const { return (*this)[i]; }

  T& Add(std::unique_ptr<T> item) {
    items_.push_back(std::move(item));
    return *items_.back();
  }
  void InsertAt(At at, std::unique_ptr<T> item) {  // appends at -1 and past the end
    bool inside = at.index >= 0 && at.index < GetSize();
    items_.insert(inside ? items_.begin() + at.index : items_.end(), std::move(item));
  }
  // Answers the item that stood there.
  [[nodiscard]] std::unique_ptr<T> SetAt(At at, std::unique_ptr<T> item) {
    return std::exchange(items_[size_t(at.index)], std::move(item));
  }

  [[nodiscard]] std::unique_ptr<T> RemoveAt(int32_t i) {
    auto item = std::move(items_[size_t(i)]);
    items_.erase(items_.begin() + i);
    return item;
  }
  [[nodiscard]] std::unique_ptr<T> Remove(const T* item) {  // Answers null if it is not there.
    int32_t i = Find(item);
    return i == kNotFound ? nullptr : RemoveAt(i);
  }
  void DeleteAt(int32_t i) { static_cast<void>(RemoveAt(i)); }
  bool Delete(const T* item) { return Remove(item) != nullptr; }
  void DeleteAll() {  // Deletes from the last to the first.
    while (!items_.empty()) DeleteAt(GetSize() - 1);
  }

  int32_t Find(const T* item) const {  // Answers kNotFound if it is not there.
    auto i = std::find_if(items_.begin(), items_.end(), [&](auto& own) { return own.get() == item; });
    return i == items_.end() ? kNotFound : int32_t(i - items_.begin());
  }
  T* FindEqual(const QMObject* o) const {  // the first for which IsEqual holds, or null
    for (auto& item : items_)
      if (item->IsEqual(o)) return item.get();
    return nullptr;
  }
  bool ContainsEqual(const QMObject* o) const { return FindEqual(o) != nullptr; }

  auto begin() const { return items_.begin(); }
  auto end() const { return items_.end(); }

 private:
  std::vector<std::unique_ptr<T>> items_;
};

}  // namespace vr
