#!/usr/bin/env python3
"""Compiles the object model (model/*.vri) into C++ interface headers and dispatch tables, and the names
in resource scripts (res/**/*.res) into constants. docs/model.md describes the language.

    vric.py MODEL OUT         writes OUT/model/*.h, OUT/model/*.cpp, OUT/served/*.h and OUT/client/*.h; unchanged
                              files stay untouched
    vric.py --texts RES OUT   writes OUT/errors.h and OUT/text_ids.h
    vric.py --dialogs RES OUT writes OUT/dialogs/*.h: the names of dialogs and controls, a header for each script
    vric.py --number MODEL    gives each member name that has no id yet the next free one, in MODEL/ids.vri
"""
import pathlib
import re
import sys
import uuid

ERROR_IDS = ((14336, 14911), (28672, 31684))  # texts that are error codes
OWN_IDS = 0x100000  # ids of our own choice begin here
CREATABLE = ("Report", "Application", "ParameterValue", "ParameterValues", "ParameterValueInfo", "ParameterValueInfos",
             "ProjectFolder")
FIRST_VTABLE_ID = 0x60010000  # members of interfaces without IDispatch are numbered by their slots
NAMESPACE = uuid.UUID("5d1f8a10-7c41-4e0b-9c55-3a1e5a9b0a00")  # for GUIDs of our own


class Fault(Exception):
    pass


class Value:
    """A type that an argument can have: how C++ writes it, its VARIANT type, and where a VARIANT holds it."""

    def __init__(self, cpp, vt, field, ref=None, cast=None):
        self.cpp, self.vt, self.field, self.ref, self.cast = cpp, vt, field, ref, cast


PLAIN = {
    "BSTR": Value("BSTR", "VT_BSTR", "bstrVal"),
    "byte": Value("uint8_t", "VT_UI1", "bVal"),
    "short": Value("int16_t", "VT_I2", "iVal"),
    "long": Value("int32_t", "VT_I4", "lVal"),
    "int": Value("int32_t", "VT_INT", "lVal"),
    "ulong": Value("uint32_t", "VT_UI4", "ulVal"),
    "OLE_COLOR": Value("uint32_t", "VT_I4", "ulVal"),  # clients write &HFFFFFFFF as -1
    "float": Value("float", "VT_R4", "fltVal"),
    "double": Value("double", "VT_R8", "dblVal"),
    "VARIANT_BOOL": Value("VARIANT_BOOL", "VT_BOOL", "boolVal"),
    "DATE": Value("DATE", "VT_DATE", "date"),
    "CURRENCY": Value("CURRENCY", "VT_CY", "cyVal"),
    "VARIANT": Value("VARIANT", "VT_VARIANT", None),
    "IUnknown": Value("IUnknown*", "VT_UNKNOWN", "punkVal"),
    "IDispatch": Value("IDispatch*", "VT_DISPATCH", "pdispVal"),
}

GUID = r"\{([0-9A-Fa-f]{8}-[0-9A-Fa-f]{4}-[0-9A-Fa-f]{4}-[0-9A-Fa-f]{4}-[0-9A-Fa-f]{12})\}"
HEAD = re.compile(rf"(library|enum|run|dual|events|vtable|coclass|import)\s+(\w+)\s*(?:{GUID})?\s*(own)?\s*(.*)")
MEMBER = re.compile(r"(prop|ref|get|put|putref|call)\s+(\w+)\s*(?:\((.*)\))?\s*([^()]*)$")


class Declaration:
    def __init__(self, kind, name, guid, rest, place):
        self.kind, self.name, self.guid, self.rest, self.place = kind, name, guid, rest, place
        self.lines = []   # (place, text)
        self.members = []
        self.values = []
        self.file = place.split(":")[0]


class Argument:
    def __init__(self, name, type_name, flags, preset=None, reference=False):
        self.name, self.type_name, self.flags, self.preset, self.reference = name, type_name, flags, preset, reference


class Member:
    def __init__(self, name, kind, arguments, place):
        self.name, self.kind, self.arguments, self.place = name, kind, arguments, place
        self.id = None

    @property
    def method(self):
        plain = self.name.lstrip("_")
        return {"call": plain, "get": "get_" + plain, "put": "put_" + plain, "putref": "putref_" + plain}[self.kind]


def logical_lines(path):
    """Lines without comments; a line with open parentheses goes on in the next."""
    pending, start = "", 0
    for number, line in enumerate(path.read_text(encoding="utf-8").splitlines(), 1):
        line = re.sub(r"\s+#.*|^#.*", "", line).rstrip()
        if pending:
            line = pending + " " + line.strip()
        elif not line:
            continue
        else:
            start = number
        pending = line if line.count("(") > line.count(")") else ""
        if not pending:
            yield f"{path.name}:{start}", line
    if pending:
        raise Fault(f"{path.name}:{start}: a parenthesis stays open")


class Model:
    def __init__(self, folder):
        self.folder = pathlib.Path(folder)
        self.ids = {}
        self.declarations = {}
        self.order = []
        for path in sorted(self.folder.glob("*.vri")):
            self.read(path)
        for d in self.order:
            if d.kind == "enum":
                self.read_values(d)
            elif d.kind in ("dual", "events", "vtable"):
                d.members = self.members_of(d, d.lines, [d.name])

    def read(self, path):
        current, spellings = None, {name.lower(): name for name in self.ids}
        for place, line in logical_lines(path):
            if line[0] != " ":
                if line == "ids":
                    current = "ids"
                    continue
                found = HEAD.fullmatch(line)
                if not found:
                    raise Fault(f"{place}: not a declaration: {line}")
                kind, name, guid, own, rest = found.groups()
                if name in self.declarations:
                    raise Fault(f"{place}: {name} stands already in {self.declarations[name].place}")
                if kind not in ("run",) and not guid:
                    if not own and kind != "enum":
                        raise Fault(f"{place}: {name} has no GUID; write own for one of our choice")
                    guid = str(uuid.uuid5(NAMESPACE, name))
                current = Declaration(kind, name, (guid or "").upper(), rest, place)
                self.declarations[name] = current
                self.order.append(current)
            elif current == "ids":
                words = line.split()
                if len(words) not in (2, 3) or (len(words) == 3 and words[2] != "own"):
                    raise Fault(f"{place}: not a name and its id: {line.strip()}")
                if words[0].lower() in spellings:  # clients write names in any letter case
                    raise Fault(f"{place}: {spellings[words[0].lower()]} has an id already")
                spellings[words[0].lower()] = words[0]
                self.ids[words[0]] = int(words[1], 0)
            elif current:
                current.lines.append((place, line.strip()))
            else:
                raise Fault(f"{place}: belongs to no declaration")

    def read_values(self, d):
        next_value = 0
        for place, line in d.lines:
            words = line.split()
            if len(words) > 3 or (len(words) == 3 and words[2] != "own"):
                raise Fault(f"{place}: not a name and its value: {line}")
            value = int(words[1], 0) if len(words) > 1 and words[1] != "own" else next_value
            next_value = value + 1
            d.values.append((words[0], value))

    def arguments(self, text, place):
        """The list in a member's parentheses; `use Run` stands for the arguments that follow that run's name."""
        found = []
        for part in filter(None, (part.strip() for part in text.split(","))):
            if part.startswith("use "):
                run = self.declarations.get(part[4:].strip())
                if not run or run.kind != "run" or not re.fullmatch(r"\(.+\)", run.rest):
                    raise Fault(f"{place}: no such run of arguments: {part}")
                found += [self.argument(a.strip(), run.place) for a in run.rest[1:-1].split(",")]
            else:
                found.append(self.argument(part, place))
        return found

    def argument(self, text, place):
        """[out|inout] name[?] [Type] [= preset]; a type that is left out is VARIANT"""
        preset = None
        if "=" in text:
            text, preset = (part.strip() for part in text.split("=", 1))
        words = text.split()
        flags = ["ArgIn"]
        if words and words[0] in ("out", "inout"):
            flags = ["ArgOut"] if words.pop(0) == "out" else ["ArgIn", "ArgOut"]
        if not words or len(words) > 2:
            raise Fault(f"{place}: not an argument: {text}")
        name = words[0]
        if name.endswith("?"):
            name = name[:-1]
            flags.append("ArgOptional")
        if preset is not None:
            flags.append("ArgPreset")
        type_name = words[1] if len(words) > 1 else "VARIANT"
        return Argument(name, type_name, flags, preset, "ArgOut" in flags)

    def members_of(self, d, lines, stack):
        members = []
        for place, line in lines:
            if line.startswith("use "):
                found = re.fullmatch(r"use\s+(\w+)(?:\s+but\s+(.*))?", line)
                run = self.declarations.get(found[1]) if found else None
                if not run or run.kind != "run":
                    raise Fault(f"{place}: no such run: {line}")
                if run.name in stack:
                    raise Fault(f"{place}: {run.name} uses itself")
                without = {w for w in re.split(r"[,\s]+", found[2] or "") if w}
                taken = self.members_of(d, run.lines, stack + [run.name])
                for name in without - {m.name for m in taken}:
                    raise Fault(f"{place}: {run.name} has no {name}")
                members += [Member(m.name, m.kind, m.arguments, m.place) for m in taken if m.name not in without]
                continue
            found = MEMBER.fullmatch(line)
            if not found:
                raise Fault(f"{place}: not a member: {line}")
            kind, name, arguments, result = found.groups()
            arguments = self.arguments(arguments or "", place)
            result = result.strip()
            if kind != "call" and not result:
                raise Fault(f"{place}: {name} has no type")
            for one in {"prop": ("get", "put"), "ref": ("get", "putref")}.get(kind, (kind,)):
                own = list(arguments)
                if one in ("call", "get") and result:
                    own.append(Argument("result", result, ["ArgOut", "ArgResult"], None, True))
                elif one in ("put", "putref"):
                    own.append(Argument("value", result, ["ArgIn"]))
                members.append(Member(name, one, own, place))
        return members

    def check(self):
        for d in self.order:
            taken = {}
            for m in d.members:
                for a in m.arguments:
                    self.value(a.type_name, m.place)
                if d.kind == "vtable":
                    m.id = FIRST_VTABLE_ID + d.members.index(m)
                    continue
                if m.name not in self.ids:
                    raise Fault(f"{m.place}: {m.name} has no id; run tools/vric/vric.py --number model")
                m.id = self.ids[m.name]
                if taken.setdefault(m.id, m.name) != m.name:
                    raise Fault(f"{m.place}: {d.name} has the id {m.id:#x} for both {taken[m.id]} and {m.name}")
            seen = set()
            for m in d.members:
                if m.method in seen:
                    raise Fault(f"{m.place}: {d.name} has {m.method} twice")
                seen.add(m.method)

    def value(self, name, place):
        if name in PLAIN:
            return PLAIN[name]
        if name.endswith("[]"):
            inner = self.value(name[:-2], place)
            return Value("SAFEARRAY*", "VT_ARRAY | " + inner.vt, "parray")
        if name.endswith("*"):
            inner = self.value(name[:-1], place)
            return Value(inner.cpp + "*", "VT_BYREF | " + inner.vt, "byref", None, f"static_cast<{inner.cpp}*>")
        d = self.declarations.get(name)
        if not d or d.kind in ("run", "coclass", "library"):
            raise Fault(f"{place}: unknown type {name}")
        if d.kind == "enum":
            return Value(d.name, "VT_I4", "lVal", d, d.name)
        if d.kind == "vtable":
            return Value(d.name + "*", "VT_UNKNOWN", "punkVal", d, f"static_cast<{d.name}*>")
        return Value(d.name + "*", "VT_DISPATCH", "pdispVal", d, f"static_cast<{d.name}*>")


class ClientType:
    """How a client's program writes a type: as an argument, as a result, and both ways across the interface."""

    def __init__(self, given, answer, pass_, local, taken, preset=None):
        self.given, self.answer, self.pass_, self.local, self.taken, self.preset = given, answer, pass_, local, taken, preset


CLIENT_TYPES = {
    "BSTR": ClientType("const std::string&", "std::string", "Bstr({}).get()", "Bstr", "{}.text()", "{}"),
    "VARIANT_BOOL": ClientType("bool", "bool", "VARIANT_BOOL({} ? -1 : 0)", "VARIANT_BOOL", "{} != 0", "false"),
    "VARIANT": ClientType("const client::Value&", "client::Value", "{}", "Variant", "client::Value(std::move({}))", "{}"),
    "IDispatch": ClientType("const client::Object&", "client::Object", "{}.get()", "ComPtr<IDispatch>", "client::Object(std::move({}))", "{}"),
    "IUnknown": ClientType("const client::Object&", "client::Object", "{}.get()", "ComPtr<IUnknown>", "client::Object({}.as<IDispatch>())", "{}"),
}


def client_name(d):
    return d.name[1:]


def has_result(m):
    """Without a declared result, the last argument stands for it when the function fills no other."""
    filled = [a for a in m.arguments if a.reference]
    return bool(filled) and filled[-1] is m.arguments[-1] and (
        "ArgResult" in filled[-1].flags or (len(filled) == 1 and "ArgIn" not in filled[0].flags))


def id_hash(i):
    return (i & 0xFFFFFFFF) * 0x9E3779B1 % 2**32 >> 12


def name_hash(name):
    h = 0
    for c in name.encode():
        h = (h ^ (c | 32 if 65 <= c <= 90 else c)) * 0x01000193 % 2**32
    return h ^ h >> 15


def member_index(members):
    """The tables that type_table.h describes."""
    size = 1 << (2 * len(members)).bit_length()
    slots = [0] * (2 * size)
    for i, m in enumerate(members):
        for start, h in ((0, id_hash(m.id)), (size, name_hash(m.name))):
            at = h & (size - 1)
            while slots[start + at]:
                at = (at + 1) & (size - 1)
            slots[start + at] = i + 1
    return slots


def write_changed(path, content):
    path.parent.mkdir(parents=True, exist_ok=True)
    if not path.exists() or path.read_text(encoding="utf-8") != content:
        path.write_text(content, encoding="utf-8")


class Writer:
    def __init__(self, model, out):
        self.model, self.out = model, pathlib.Path(out)
        self.texts, self.offsets = ["", ], {"": 0}
        self.length = 1
        library = [d for d in model.order if d.kind == "library"]
        if len(library) != 1:
            raise Fault("the model needs one library")
        self.library = library[0]
        private = lambda d: d.kind == "vtable" and "private" in d.rest.split()
        self.types = [d for d in model.order if d.kind in ("dual", "events", "vtable", "enum", "coclass") and not private(d)]
        self.imports = [d for d in model.order if d.kind == "import"]
        self.ref = {d.name: i + 1 for i, d in enumerate(self.types + self.imports)}

    def text(self, name):
        if name not in self.offsets:
            self.offsets[name] = self.length
            self.texts.append(name)
            self.length += len(name.encode()) + 1
        return self.offsets[name]

    def write(self, name, content):
        write_changed(self.out / name, content)

    def parameter(self, a, place):
        v = self.model.value(a.type_name, place)
        return f"{v.cpp}{'*' if a.reference else ''} {a.name}"

    def header(self, d):
        used = [self.model.value(a.type_name.rstrip("*[]"), m.place).ref for m in d.members for a in m.arguments]
        structs = sorted({u.name for u in used if u and u.kind != "enum" and u is not d})
        enums = sorted({u.name for u in used if u and u.kind == "enum"})
        base = "IUnknown" if d.kind == "vtable" else "IDispatch"
        lines = ["#pragma once", '#include "platform/com/type.h"', "", "namespace vr {", ""]
        lines += [f"enum {e} : int32_t;" for e in enums] + [f"struct {s};" for s in structs]
        lines += ["", f"struct {d.name} : {base} {{", f'  static constexpr GUID iid{{"{d.guid}"}};']
        if "private" not in d.rest.split():
            lines.append("  static const Type type;")
        if d.kind != "events":
            for m in d.members:
                lines.append(f"  virtual HRESULT {m.method}({', '.join(self.parameter(a, m.place) for a in m.arguments)}) = 0;")
            lines += ["", " protected:", f"  ~{d.name}() = default;"]
        lines += ["};", "", "}  // namespace vr", ""]
        self.write(f"model/{d.name}.h", "\n".join(lines))

    def served(self, d):
        """The frame of each slot: it names the body's member that answers it (src/automation/served/served.h)."""
        results = {self.model.value(m.arguments[-1].type_name, m.place).ref for m in d.members if has_result(m)}
        handed = sorted(r.name for r in results if r and r.kind not in ("enum", "import") and r is not d)
        lines = ["#pragma once", '#include "automation/served/served.h"', f'#include "model/{d.name}.h"']
        lines += [f'#include "model/{name}.h"' for name in handed]
        lines += ["", "namespace vr {", "", "template <class Body>", f"class Served<{d.name}, Body> : public Face<{d.name}, Body> {{",
                  " public:", f"  using Face<{d.name}, Body>::Face;"]
        for m in d.members:
            name = m.name.lstrip("_")
            given = [a.name for a in m.arguments]
            if m.kind in ("put", "putref"):
                set_name = "Set" + name[0].upper() + name[1:]
                body = [f"if constexpr (requires {{ &Body::{set_name}; }})",
                        f"  return this->call({', '.join(['&Body::' + set_name] + given)});",
                        "else", f"  return this->put({', '.join(['&Body::' + name] + given)});"]
            elif has_result(m):
                body = [f"return this->ask({', '.join(['&Body::' + name, given[-1]] + given[:-1])});"]
            else:
                body = [f"return this->call({', '.join(['&Body::' + name] + given)});"]
            lines.append(f"  HRESULT {m.method}({', '.join(self.parameter(a, m.place) for a in m.arguments)}) override {{")
            lines += ["    " + line for line in body] + ["  }"]
        self.write(f"served/{d.name}.h", "\n".join(lines + ["};", "", "}  // namespace vr", ""]))

    def client_type(self, name, place, d):
        if name == "IUnknown" and d.kind == "vtable":  # which need not have names for its members
            return ClientType("const ComPtr<IUnknown>&", "ComPtr<IUnknown>", "{}.get()", "ComPtr<IUnknown>", "{}", "{}")
        if name in CLIENT_TYPES:
            return CLIENT_TYPES[name]
        v = self.model.value(name, place)
        if v.ref and v.ref.kind == "dual":
            h = "client::" + client_name(v.ref)
            return ClientType(f"const {h}&", h, "{}.get()", f"ComPtr<{v.ref.name}>", h + "(std::move({}))", "{}")
        if v.ref and v.ref.kind in ("import", "vtable"):
            return ClientType(f"const ComPtr<{v.ref.name}>&", f"ComPtr<{v.ref.name}>", "{}.get()", f"ComPtr<{v.ref.name}>", "{}", "{}")
        return ClientType(v.cpp, v.cpp, "{}", v.cpp, "{}", "{}")

    def client(self, d):
        """A counted handle, for programs that use the object model (client/handle.h)."""
        name = client_name(d)
        declared, bodies, friends = [], [], set()
        coclass = next((c for c in self.model.order if c.kind == "coclass" and c.rest.split(",")[0].strip() == d.name), None)
        for m in d.members:
            if m.name == "_NewEnum":
                continue
            result = m.arguments[-1] if has_result(m) else None
            given, passed, before, after = [], [], [], []
            for a in m.arguments:
                t = self.client_type(a.type_name, m.place, d)
                friends |= {r for r in [self.model.value(a.type_name, m.place).ref] if r and r.kind == "dual"}
                place = "{}.out()" if t.local.startswith(("Bstr", "Variant", "ComPtr")) else "&{}"
                if a is result:
                    before.append(f"  {t.local} result{{}};")
                    passed.append(place.format("result"))
                elif a.reference:
                    if "ArgOptional" in a.flags:
                        before.append(f"  Variant {a.name};")
                        passed.append(f"&{a.name}")
                    elif "ArgIn" in a.flags:
                        given.append(f"{self.model.value(a.type_name, m.place).cpp}& {a.name}")
                        passed.append(f"&{a.name}")
                    elif t.answer == t.local:
                        given.append(f"{t.answer}& {a.name}")
                        passed.append(place.format(a.name))
                    else:
                        given.append(f"{t.answer}& {a.name}")
                        before.append(f"  {t.local} {a.name}Filled{{}};")
                        passed.append(place.format(a.name + "Filled"))
                        after.append(f"  {a.name} = {t.taken.format(a.name + 'Filled')};")
                else:
                    preset = ""
                    if a.preset is not None:
                        preset = " = " + a.preset
                    elif "ArgOptional" in a.flags:
                        preset = " = " + t.preset
                    given.append(f"{t.given} {a.name}{preset}")
                    passed.append(t.pass_.format(a.name))
            answer = self.client_type(result.type_name, m.place, d) if result else None
            plain = m.name
            if m.kind in ("put", "putref"):
                plain = "set" + m.name[0].upper() + m.name[1:]
            returned = answer.answer if answer else "void"
            declared.append(f"  {returned} {plain}({', '.join(given)}) const;")
            bare = ", ".join(re.sub(r" = .*", "", g) for g in given)
            body = before + [f"  check((*this)->{m.method}({', '.join(passed)}));"] + after
            if answer:
                body.append(f"  return {answer.taken.format('result')};")
            bodies.append("\n".join([f"inline {returned} {name}::{plain}({bare}) const {{"] + body + ["}"]))
            if m.method == "get_Item":
                index = ", ".join(re.sub(r"^.* ", "", re.sub(r" = .*", "", g)) for g in given)
                declared.append(f"  {returned} operator[]({bare}) const;")
                bodies.append(f"inline {returned} {name}::operator[]({bare}) const {{\n  return Item({index});\n}}")
                declared.append(f"  Items<{returned}> begin() const;")
                bodies.append(f"inline Items<{returned}> {name}::begin() const {{\n  return Items<{returned}>(all());\n}}")
                declared.append("  ItemsEnd end() const { return {}; }")
                bodies.append(f"inline ComPtr<IUnknown> {name}::all() const {{\n  ComPtr<IUnknown> items;\n"
                              f"  check((*this)->get_NewEnum(items.out()));\n  return items;\n}}")
        lines = ["#pragma once", f'#include "model/{d.name}.h"', '#include "model/enums.h"', '#include "client/handle.h"']
        if coclass:
            for part in coclass.rest.split(",")[1:]:
                events = self.model.declarations[part.split()[-1]]
                lines.append(f'#include "model/{events.name}.h"')
                for m in events.members:
                    types, values, before, after = [], [], [], []
                    for i, a in enumerate(m.arguments):
                        kind = {"VARIANT_BOOL": ("bool", "flag"), "long": ("int32_t", "number"), "IDispatch": ("client::Object", "object")}
                        cpp, read = kind.get(a.type_name, ("client::Value", None))
                        if a.reference and read:
                            before.append(f"{cpp} {a.name}(a[{i}].{read}());")
                            after.append(f"a[{i}] = client::Value({a.name});")
                        types.append(cpp + "&" if a.reference else cpp)
                        values.append(a.name if a.reference and read else f"{cpp}(a[{i}].{read}())" if read else f"a[{i}]")
                    steps = "\n".join("      " + step for step in before + [f"handler({', '.join(values)});"] + after)
                    declared.append(f"  Listening on{m.name}(std::function<void({', '.join(types)})> handler) const {{\n"
                                    f"    return Listening(get(), {events.name}::iid, {m.id}, [handler = std::move(handler)](std::vector<client::Value>& a) {{\n"
                                    f"{steps}\n    }});\n  }}")
        friends = sorted(client_name(f) for f in friends if f is not d)
        lines += ["", "namespace vr::client {", ""] + [f"class {f};" for f in friends]
        lines += ["", f"class {name} : public Handle<{d.name}> {{", " public:", "  using Handle::Handle;"]
        if coclass and coclass.name in CREATABLE:
            lines.append(f'  static {name} create() {{ return createObject({{"{coclass.guid}"}}).as<{name}>(); }}')
        lines += declared
        if any(m.method == "get_Item" for m in d.members):
            lines += ["", " private:", "  ComPtr<IUnknown> all() const;"]
        lines += ["};", "", "}  // namespace vr::client", ""]
        lines += [f'#include "client/{f}.h"' for f in friends]
        lines += ["", "namespace vr::client {", ""] + bodies + ["", "}  // namespace vr::client", ""]
        self.write(f"client/{name}.h", "\n".join(lines))

    def enums(self):
        lines = ["#pragma once", "#include <cstdint>", "", "namespace vr {", ""]
        for d in self.model.order:
            if d.kind == "enum":
                values = ", ".join(f"{n} = {v}" if v < 2**31 else f"{n} = int32_t({v:#x})" for n, v in d.values)
                lines.append(f"enum {d.name} : int32_t {{ {values} }};")
        self.write("model/enums.h", "\n".join(lines + ["", "}  // namespace vr", ""]))

    def passed(self, i, a, place):
        """The argument as the method takes it, out of its VARIANT."""
        v = self.model.value(a.type_name, place)
        if a.reference:
            return f"static_cast<{v.cpp}*>(a[{i}].byref)"
        if not v.field:
            return f"a[{i}]"
        return f"{v.cast}(a[{i}].{v.field})" if v.cast else f"a[{i}].{v.field}"

    def tables(self, file, types):
        """The tables of one model file. args: rows of the library's argument table, shared by equal lists."""
        lines = ['#include "model/library.h"', '#include "model/enums.h"']
        lines += [f'#include "model/{d.name}.h"' for d in types if d.kind in ("dual", "events", "vtable")]
        imported = sorted({self.model.value(a.type_name.rstrip("*[]"), m.place).ref.name for d in types for m in d.members
                           for a in m.arguments if getattr(self.model.value(a.type_name.rstrip("*[]"), m.place).ref, "kind", "") in
                           ("dual", "vtable", "events")} - {d.name for d in types})
        lines += [f'#include "model/{name}.h"' for name in imported]
        lines += ['#include "platform/com/interfaces.h"', "", "namespace vr {", "namespace {", ""]
        definitions = []
        for d in types:
            fields = [f'.iid = {{"{d.guid}"}}', f".name = {self.text(d.name)}"]
            kind = {"dual": "TypeDual", "events": "TypeDispatch", "vtable": "TypeVtable", "enum": "TypeEnum",
                    "coclass": "TypeCoClass"}[d.kind]
            fields.append(f".kind = {kind}")
            if d.values:
                rows = ", ".join(f"{{{self.text(n)}, int32_t({v})}}" for n, v in d.values)
                lines.append(f"constexpr EnumMember k{d.name}[] = {{{rows}}};")
                fields += [f".count = {len(d.values)}", f".values = k{d.name}"]
            if d.members:
                rows = []
                for slot, m in enumerate(d.members):
                    kind = {"call": "MemberCall", "get": "MemberGet", "put": "MemberPut", "putref": "MemberPutRef"}[m.kind]
                    flags = ", MemberRestricted" if m.name.startswith("_") else ""
                    rows.append(f"{{{self.text(m.name)}, {m.id}, {slot}, {self.arguments(m)}, {len(m.arguments)}, {kind}{flags}}}")
                lines.append(f"constexpr Member k{d.name}[] = {{\n    " + ",\n    ".join(rows) + "};")
                fields += [f".count = {len(d.members)}", f".members = k{d.name}"]
            if d.kind in ("dual", "vtable") and d.members:
                lines.append(f"HRESULT call{d.name}(void* self, uint16_t member, VARIANT* a) {{")
                lines.append(f"  {d.name}& o = *static_cast<{d.name}*>(self);\n  switch (member) {{")
                for i, m in enumerate(d.members):
                    passed = ", ".join(self.passed(j, a, m.place) for j, a in enumerate(m.arguments))
                    lines.append(f"    case {i}: return o.{m.method}({passed});")
                lines.append("  }\n  return E_UNEXPECTED;\n}")
                fields.append(f".call = call{d.name}")
            if d.kind == "coclass":
                parts = {"parts": [], "events": []}
                for part in d.rest.split(","):
                    words = part.split()
                    where = "events" if words[:1] == ["events"] else "parts"
                    target = self.model.declarations.get(words[-1]) if words else None
                    if not target or target.kind not in ("dual", "vtable", "events"):
                        raise Fault(f"{d.place}: {d.name} has no interface {part.strip()}")
                    parts[where].append(target)
                for where, list_ in parts.items():
                    if list_:
                        names = ", ".join(f"&{t.name}::type" for t in list_)
                        lines.append(f"const Type* const k{d.name}_{where}[] = {{{names}, nullptr}};")
                        fields.append(f".{where} = k{d.name}_{where}")
                lines[1:1] = [f'#include "model/{t.name}.h"' for l in parts.values() for t in l]
            fields.append(".library = &modelLibrary")
            if d.members and d.kind != "vtable":
                lines.append(f"constexpr uint16_t k{d.name}Index[] = {{{', '.join(map(str, member_index(d.members)))}}};")
                fields.append(f".index = k{d.name}Index")
            order = ["iid", "name", "kind", "count", "members", "values", "parts", "call", "library", "index", "events"]
            fields.sort(key=lambda f: order.index(f[1:].split()[0]))
            owner = f"{d.name}::type" if d.kind in ("dual", "events", "vtable") else f"type{d.name}"
            definitions.append(f"const Type {owner}{{{', '.join(fields)}}};")
        lines += ["", "}  // namespace", ""] + definitions + ["", "}  // namespace vr", ""]
        self.write(f"model/{file}.cpp", "\n".join(lines))

    def arguments(self, m):
        rows = []
        for a in m.arguments:
            v = self.model.value(a.type_name, m.place)
            flags = " | ".join(a.flags)
            preset = "0"
            if a.preset is not None:
                preset = str(self.text(a.preset.strip('"'))) if a.type_name == "BSTR" else \
                    str({"true": -1, "false": 0}.get(a.preset, a.preset))
                if v.ref and v.ref.kind == "enum" and not re.fullmatch(r"-?\d+", preset):
                    preset = str(dict(v.ref.values)[a.preset])
            ref = self.ref.get(v.ref.name, 0) if v.ref else 0
            rows.append(f"{{{self.text('' if a.name == 'result' else a.name)}, {'VT_BYREF | ' if a.reference else ''}{v.vt}, {ref}, {flags}, {preset}}}")
        if not rows:
            return 0
        key = tuple(rows)
        if key not in self.lists:
            self.lists[key] = len(self.rows)
            self.rows += rows
        return self.lists[key]

    def run(self):
        self.rows, self.lists = [], {}
        files = {}
        for d in self.types:
            files.setdefault(d.file, []).append(d)
        for d in self.model.order:
            if d.kind in ("dual", "events", "vtable"):
                self.header(d)
            if d.kind in ("dual", "vtable"):
                self.served(d)
                self.client(d)
        self.enums()
        for file in sorted(p.name for p in self.model.folder.glob("*.vri")):
            self.tables(file[:-4], files.get(file, []))
        self.write_library()

    def write_library(self):
        lines = ["// The whole object model, for type information and registration.", "#pragma once",
                 '#include "platform/com/type.h"', "", "namespace vr {", "", "extern const TypeLibrary modelLibrary;"]
        lines += [f"extern const Type type{d.name};" for d in self.types if d.kind in ("enum", "coclass")]
        self.write("model/library.h", "\n".join(lines + ["", "}  // namespace vr", ""]))
        lines = ['#include "model/library.h"'] + [f'#include "model/{d.name}.h"' for d in self.types if d.kind in ("dual", "events", "vtable")]
        lines += ["", "namespace vr {", "namespace {", ""]
        name = self.text(self.library.name)
        imported = [(d, self.text(d.name)) for d in self.imports]
        texts = "\n    ".join(f'"{t}\\0"' for t in self.texts)
        lines.append(f"constexpr char kTexts[] =\n    {texts};")
        lines.append("constexpr Arg kArgs[] = {\n    " + ",\n    ".join(self.rows or ["{}"]) + "};")
        for d, offset in imported:
            lines.append(f'constexpr Type k{d.name}{{.iid = {{"{d.guid}"}}, .name = {offset}, .kind = TypeDispatch, .library = &modelLibrary}};')
        types = [f"&{d.name}::type" if d.kind in ("dual", "events", "vtable") else f"&type{d.name}" for d in self.types]
        types += [f"&k{d.name}" for d in self.imports]
        lines.append("const Type* const kTypes[] = {\n    " + ",\n    ".join(types) + "};")
        major, minor = self.library.rest.split(".")
        lines += ["", "}  // namespace", "",
                  f'const TypeLibrary modelLibrary{{.id = {{"{self.library.guid}"}}, .name = {name}, .major = {major}, .minor = {minor},',
                  f"                               .count = {len(self.types)}, .texts = kTexts, .args = kArgs, .types = kTypes}};",
                  "", "}  // namespace vr", ""]
        self.write("model/tables.cpp", "\n".join(lines))


def write_errors(res, writer):
    """Every named text becomes a constant: error::memoryFull, textId::untitled."""
    names = {}
    for path in sorted(pathlib.Path(res).rglob("*.res")):
        if any(re.fullmatch(r"[a-z]{2}(-[A-Z]{2})?", folder) for folder in path.relative_to(res).parts[:-1]):
            continue  # a translation
        inside = False
        for number, line in enumerate(path.read_text(encoding="utf-8-sig").splitlines(), 1):
            if line[:1] not in (" ", "\t", "", "#"):
                inside = line.split()[0] == "strings"
            found = inside and re.match(r"\s+(\d+)\s+([\w\s]*)\"", line)
            for name in found[2].split() if found else ():
                if name not in ("c", "plain") and names.setdefault(name, found[1]) != found[1]:
                    raise Fault(f"{path.name}:{number}: {name} names {names[name]} already")
    ids = sorted(((int(i), name) for name, i in names.items()))
    codes = [(i, name) for i, name in ids if any(first <= i <= last for first, last in ERROR_IDS)]
    lines = ["// Error codes are the ids of their texts.", "#pragma once", '#include "platform/base/error.h"', "",
             "namespace vr::error {", ""]
    lines += [f"inline constexpr ErrorCode {name}{{{i}}};" for i, name in codes]
    writer("errors.h", "\n".join(lines + ["", "}  // namespace vr::error", ""]))
    lines = ["// Ids of captions, prompts, names and other texts that are no errors.", "#pragma once", "#include <cstdint>", "",
             "namespace vr::textId {", ""]
    lines += [f"inline constexpr uint32_t {name} = {i};" for i, name in ids if (i, name) not in codes]
    writer("text_ids.h", "\n".join(lines + ["", "}  // namespace vr::textId", ""]))


def write_dialogs(res, writer):
    """Every named dialog becomes a namespace with its named controls: alertDialog::kTemplate, alertDialog::kName."""
    dialogs = {}
    for path in sorted(pathlib.Path(res, "dialogs").glob("*.res")):
        lines = [f"// The ids of dialogs and controls that res/dialogs/{path.name} names.", "#pragma once", "#include <cstdint>", "",
                 "namespace vr {"]
        names = {}
        for number, line in enumerate(path.read_text(encoding="utf-8-sig").splitlines(), 1):
            words = re.sub(r'"(\\.|[^"\\])*"', '""', line).split("#")[0]
            if line[:1] not in (" ", "\t", "", "#"):
                lines += ["};", f"}}  // namespace {dialog}"] if names else []
                head, names = re.match(r"dialog (\w+)=(\d+)", words), {}
                if not head:
                    continue
                dialog, names = head[1], {"template": head[2]}
                if dialogs.setdefault(dialog, path) != path or f"namespace {dialog} {{" in lines:
                    raise Fault(f"{path.name}:{number}: {dialog} names a dialog already")
                lines += ["", f"namespace {dialog} {{", "enum Id : uint16_t {", f"  kTemplate = {head[2]},"]
            elif names:
                for name, i in re.findall(r"(?<!\S)\(?(\w+)=(\d+)", words):
                    if names.setdefault(name, i) != i:
                        raise Fault(f"{path.name}:{number}: {name} names control {names[name]} already")
                    lines.append(f"  k{name[0].upper()}{name[1:]} = {i},")
        lines += ["};", f"}}  // namespace {dialog}"] if names else []
        writer(f"dialogs/{path.name[:-4]}.h", "\n".join(lines + ["", "}  // namespace vr", ""]))


def number(folder):
    model = Model(folder)
    wanted = []
    for d in model.order:
        if d.kind != "vtable":
            wanted += [m.name for m in d.members if m.name not in model.ids]
    wanted = list(dict.fromkeys(wanted))
    free = max([OWN_IDS - 1] + [i for i in model.ids.values() if i >= OWN_IDS]) + 1
    with open(pathlib.Path(folder) / "ids.vri", "a", encoding="utf-8") as ids:
        for i, name in enumerate(wanted):
            ids.write(f"  {name} {free + i:#x} own\n")
    print(f"{len(wanted)} names numbered")


def main():
    try:
        if len(sys.argv) == 3 and sys.argv[1] == "--number":
            number(sys.argv[2])
        elif len(sys.argv) == 4 and sys.argv[1] == "--texts":
            write_errors(sys.argv[2], lambda name, content: write_changed(pathlib.Path(sys.argv[3]) / name, content))
        elif len(sys.argv) == 4 and sys.argv[1] == "--dialogs":
            write_dialogs(sys.argv[2], lambda name, content: write_changed(pathlib.Path(sys.argv[3]) / name, content))
        elif len(sys.argv) == 3:
            model = Model(sys.argv[1])
            model.check()
            Writer(model, sys.argv[2]).run()
        else:
            sys.exit(__doc__)
    except Fault as fault:
        sys.exit(f"{fault}")


main()
