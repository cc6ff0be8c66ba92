// Objects with several owners, which may live in different threads. The last one deletes the object.
//
//   Ref<Value> a = makeRef<Value>(12);
//   Ref<const Value> b = a;
//   Ref<Value> self(this);  // a plain pointer gives one more owner
#pragma once
#include <atomic>
#include <concepts>
#include <cstddef>
#include <cstdint>
#include <utility>

#include "platform/object/object.h"

namespace vr {

// The count alone, for classes that have another base. It begins at 1, for whoever made the object.
class RefCounted {
 public:
  void AddRef() const { count_.fetch_add(1, std::memory_order_relaxed); }
  void Release() const {
    if (count_.fetch_sub(1, std::memory_order_acq_rel) == 1) delete this;
  }
  uint32_t GetRefCount() const { return count_.load(std::memory_order_acquire); }
  bool IsShared() const { return GetRefCount() > 1; }

 protected:
  RefCounted() = default;
  RefCounted(const RefCounted&) {}  // a copy has its own owners
  RefCounted& operator=(const RefCounted&) { return *this; }
  // The destructor is pure, so that the optimiser never guesses that an object is a bare RefCounted.
  virtual ~RefCounted() = 0;

 private:
  mutable std::atomic<uint32_t> count_ = 1;
};
inline RefCounted::~RefCounted() = default;

class QMRefObject : public CObject, public RefCounted {};

template <class T>
class Ref {
 public:
  Ref() = default;
  Ref(std::nullptr_t) {}
  explicit Ref(T* shared) : object_(shared) {
    if (object_) object_->AddRef();
  }
  Ref(const Ref& other) : Ref(other.object_) {}
  Ref(Ref&& other) noexcept : object_(other.detach()) {}
  template <class U>
  requires std::convertible_to<U*, T*> Ref(Ref<U> other)
  noexcept : object_(other.detach()) {}
  Ref& operator=(Ref other) noexcept {
    std::swap(object_, other.object_);
    return *this;
  }
  ~Ref() { reset(); }

  // Takes over a reference that is counted already, and gives one up without releasing it.
  static Ref adopt(T* counted) {
    Ref result;
    result.object_ = counted;
    return result;
  }
  [[nodiscard]] T* detach() { return std::exchange(object_, nullptr); }
  void reset() {  // it is null before the object goes
    if (T* object = detach()) object->Release();
  }

  T* get() const { return object_; }
  T* operator->() const { return object_; }
  T& operator*() const { return *object_; }
  explicit operator bool() const { return object_ != nullptr; }
  bool operator==(const Ref&) const = default;
  bool operator==(const T* object) const { return object_ == object; }
  bool operator==(std::nullptr_t) const { return !object_; }

 private:
  T* object_ = nullptr;
};

template <class T, class... Arguments>
Ref<T> makeRef(Arguments&&... arguments) {
  return Ref<T>::adopt(new T(std::forward<Arguments>(arguments)...));
}

}  // namespace vr
