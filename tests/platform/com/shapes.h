// Interfaces as the interface compiler writes them; shapes.cpp holds their tables.
#pragma once
#include "platform/com/type.h"

// The fixed int32_t lets a pointer to this enum stand in for the VT_I4 reference that the tables
// declare.
enum ShapeKind : int32_t { shapeLine = 1, shapeBox = 2 };

struct IShapes;
// The order of the methods is part of the contract: the slots 0 to 8 in kShape follow it, so a
// method moved or inserted here needs the same change there.
struct IShape : vr::IDispatch {
  static constexpr vr::GUID iid{"5D1F8A10-7C41-4E0B-9C55-3A1E5A9B0001"};
  static const vr::Type type;
  virtual vr::HRESULT get_Name(vr::BSTR* result) = 0;
  virtual vr::HRESULT put_Name(vr::BSTR name) = 0;
  virtual vr::HRESULT get_Kind(ShapeKind* result) = 0;
  virtual vr::HRESULT put_Kind(ShapeKind kind) = 0;
  virtual vr::HRESULT Move(int32_t left, int32_t top, double scale, int32_t* result) = 0;
  virtual vr::HRESULT Label(vr::BSTR text, vr::VARIANT style, int32_t angle) = 0;
  virtual vr::HRESULT Join(IShape* other) = 0;
  virtual vr::HRESULT Measure(vr::VARIANT_BOOL* exact, vr::BSTR* unit, double* result) = 0;
  virtual vr::HRESULT get_Parent(IShapes** result) = 0;

 protected:
  // Protected, so that nobody deletes through the interface; an object's life ends by its
  // reference count.
  ~IShape() = default;
};

// Its methods match slots 0 to 2 of kShapes in the same way.
struct IShapes : vr::IDispatch {
  static constexpr vr::GUID iid{"5D1F8A10-7C41-4E0B-9C55-3A1E5A9B0002"};
  static const vr::Type type;
  virtual vr::HRESULT get_Item(vr::VARIANT index, IShape** result) = 0;
  virtual vr::HRESULT get_Count(int32_t* result) = 0;
  virtual vr::HRESULT get_NewEnum(vr::IUnknown** result) = 0;

 protected:
  ~IShapes() = default;
};

// Declares no methods of its own, since events arrive by number through IDispatch.
struct IShapeEvents : vr::IDispatch {
  static constexpr vr::GUID iid{"5D1F8A10-7C41-4E0B-9C55-3A1E5A9B0003"};
  static const vr::Type type;
};

// A const object is private to its source file unless it is declared extern.
extern const vr::Type ShapeKindType, ShapeClass;
extern const vr::TypeLibrary ShapeLibrary;
