/*
 * Keeps a process-wide map from class names to their descriptions, filled and emptied by
 * registration objects and searched by name, all under one lock.
 */
#include "platform/core/Object.h"

#include "platform/core/Lookup.h"

#include <map>
#include <mutex>

const CRuntimeClass CObject::classCObject = {"CObject", 0, nullptr, nullptr, nullptr};

namespace {

struct Registry {
    std::mutex lock;
    std::map<std::string_view, const CRuntimeClass*> classes;
};

// Made on first use, so registrations that run during static initialisation find it ready in
// whatever order they come.
Registry& Classes() {
    static Registry& registry = *new Registry; // outlives the libraries that unregister while the process ends
    return registry;
}

} // namespace

const CRuntimeClass* CRuntimeClass::Find(std::string_view name) {
    Registry& registry = Classes();
    const std::scoped_lock lock(registry.lock);
    return GetValueOr(registry.classes, name, nullptr);
}

RuntimeClassRegistration::RuntimeClassRegistration(const CRuntimeClass* runtimeClass) : m_class(runtimeClass) {
    Registry& registry = Classes();
    const std::scoped_lock lock(registry.lock);
    // A name already present keeps its first class, which is why the destructor compares pointers
    // before erasing.
    registry.classes.emplace(m_class->name, m_class);
}

RuntimeClassRegistration::~RuntimeClassRegistration() {
    Registry& registry = Classes();
    const std::scoped_lock lock(registry.lock);
    const auto found = registry.classes.find(m_class->name);
    if (found != registry.classes.end() && found->second == m_class) registry.classes.erase(found);
}
