#pragma once

#include <cstdint>
#include <string_view>

class CArchive;
class CObject;

/// What is known of a class at run time: streams name classes, and loading creates them by that name.
struct CRuntimeClass {
    const char* name;
    uint16_t schema;           // stored with the name; a stream with another one is refused
    const CRuntimeClass* base; // null for CObject
    CObject* (*create)();      // null for an abstract class
    void (*destroy)(CObject*); // releases what `create` made

    bool IsDerivedFrom(const CRuntimeClass* other) const {
        for (const CRuntimeClass* at = this; at; at = at->base)
            if (at == other) return true;
        return false;
    }
    CObject* CreateObject() const { return create ? create() : nullptr; }

    /// The registered class of that name, or null.
    static const CRuntimeClass* Find(std::string_view name);
};

class CObject {
public:
    virtual ~CObject() = default;
    static const CRuntimeClass classCObject;
    virtual const CRuntimeClass* GetRuntimeClass() const { return &classCObject; }
    virtual void Serialize(CArchive&) {}
    bool IsKindOf(const CRuntimeClass* other) const { return GetRuntimeClass()->IsDerivedFrom(other); }
};

#define RUNTIME_CLASS(Class) (&Class::class##Class)

/// In the class: it can be created by name when a stream is loaded.
#define DECLARE_SERIAL(Class)                                                                                          \
public:                                                                                                                \
    static const CRuntimeClass class##Class;                                                                           \
    const CRuntimeClass* GetRuntimeClass() const override { return &class##Class; }

#define IMPLEMENT_SERIAL(Class, Base, schema)                                                                          \
    const CRuntimeClass Class::class##Class = {#Class, schema, RUNTIME_CLASS(Base), &RuntimeClassOf<Class>::Create,    \
                                               &RuntimeClassOf<Class>::Destroy};                                       \
    static const RuntimeClassRegistration registration##Class(&Class::class##Class);

/// The same for a class that only others derive from.
#define IMPLEMENT_ABSTRACT(Class, Base)                                                                                \
    const CRuntimeClass Class::class##Class = {#Class, 0xFFFF, RUNTIME_CLASS(Base), nullptr, nullptr};

/// The object as `Class`, or null when it is something else.
template <class Class> Class* DynamicCast(CObject* object) { return dynamic_cast<Class*>(object); }

template <class Class> struct RuntimeClassOf {
    static CObject* Create() { return new Class; }
    static void Destroy(CObject* object) {
        auto* it = static_cast<Class*>(object);
        if constexpr (requires { it->Delete(); })
            it->Delete(); // shared objects go with their last owner
        else
            delete it;
    }
};

/// Makes a class known by name for as long as its library is loaded.
class RuntimeClassRegistration {
public:
    explicit RuntimeClassRegistration(const CRuntimeClass* runtimeClass);
    ~RuntimeClassRegistration();

private:
    const CRuntimeClass* m_class;
};
