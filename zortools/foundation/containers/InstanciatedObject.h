#pragma once

#include <atomic>
#include <utility>

/// Base of objects with several owners. The creator owns the first reference; every other owner takes one with
/// AddRef. Nobody destroys such an object: each owner gives its reference back (CRef does it, or DeleteMe), and the
/// last one to do so ends it.
class CInstanciatedObject {
public:
    int AddRef() const { return ++m_refCount; }
    int GetRefCount() const { return m_refCount; }

    /// Gives one reference back; true when it was the last, and the object is gone.
    virtual bool Delete() const {
        if (--m_refCount > 0) return false;
        delete this;
        return true;
    }

protected:
    CInstanciatedObject() = default;
    // Owners belong to the object, not to its value: a copy starts with its creator alone.
    CInstanciatedObject(const CInstanciatedObject&) {}
    CInstanciatedObject& operator=(const CInstanciatedObject&) { return *this; }
    virtual ~CInstanciatedObject() = default;

private:
    mutable std::atomic<int> m_refCount = 1;
};

/// Gives one reference back; true when the object is gone, or was null.
inline bool DeleteMe(const CInstanciatedObject* object) { return !object || object->Delete(); }

/// Holds one reference to a shared object.
template <class T> class CRef {
public:
    CRef() = default;
    /// Takes over the caller's reference, that of `new` for example.
    explicit CRef(T* object) : m_object(object) {}
    CRef(const CRef& other) : m_object(other.m_object) {
        if (m_object) m_object->AddRef();
    }
    CRef(CRef&& other) noexcept : m_object(std::exchange(other.m_object, nullptr)) {}
    template <class U> CRef(CRef<U> other) : m_object(other.Detach()) {}
    CRef& operator=(CRef other) noexcept {
        std::swap(m_object, other.m_object);
        return *this;
    }
    ~CRef() { DeleteMe(m_object); }

    /// A further reference to an object that the caller keeps its own one of.
    static CRef Share(T* object) {
        if (object) object->AddRef();
        return CRef(object);
    }

    T* Get() const { return m_object; }
    T* operator->() const { return m_object; }
    T& operator*() const { return *m_object; }
    explicit operator bool() const { return m_object != nullptr; }
    bool operator==(const CRef&) const = default;

    /// Hands the reference to the caller.
    [[nodiscard]] T* Detach() { return std::exchange(m_object, nullptr); }

private:
    T* m_object = nullptr;
};
