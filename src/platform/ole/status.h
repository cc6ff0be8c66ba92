// What operations on objects of other programs answer.
//
//   OLE_E_BLANK                 the item has no object yet
//   OLE_E_CLASSDIFF             the source of a link is of another class now
//   CONVERT10_E_OLESTREAM_GET   the bytes of an OLE 1.0 object end too early
//   CONVERT10_E_OLESTREAM_FMT   they hold nothing that can be converted
#pragma once
#include "platform/com/basics.h"

namespace vr {

inline constexpr HRESULT OLE_E_NOCONNECTION = hresult(0x80040004), OLE_E_BLANK = hresult(0x80040007),
                         OLE_E_CLASSDIFF = hresult(0x80040008), OLE_E_STATIC = hresult(0x8004000B),
                         DV_E_FORMATETC = hresult(0x80040064), OLEOBJ_E_INVALIDVERB = hresult(0x80040181),
                         CONVERT10_E_OLESTREAM_GET = hresult(0x800401C0),
                         CONVERT10_E_OLESTREAM_FMT = hresult(0x800401C2),
                         MK_E_CANTOPENFILE = hresult(0x800401EA);

}  // namespace vr
