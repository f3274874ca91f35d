#pragma once

#include "platform/core/Numbers.h"

/// How a command works when it is run.
enum CommandClass : uint32_t {
    COMMAND_SIMPLE = "SIMP"_4cc,      ///< applied at once
    COMMAND_INTERACTIVE = "INTE"_4cc, ///< stays open and receives mouse and keys
    COMMAND_DIALOG = "DIAL"_4cc,      ///< works through its dialog
};

/// A command's identity, in four-character codes. Parameter records store these six words as they stand here.
class CCommandID {
public:
    CCommandID() = default;
    CCommandID(uint32_t group, uint32_t module, uint32_t commandClass, uint32_t category, uint32_t id,
               uint32_t version = 1)
        : m_group(group), m_module(module), m_class(commandClass), m_category(category), m_id(id), m_version(version) {}

    /// The family of commands: 'BITM' for images, '3DCO' for scenes.
    uint32_t GetGroup() const { return m_group; }
    uint32_t GetModule() const { return m_module; }
    uint32_t GetClass() const { return m_class; }
    uint32_t GetCategory() const { return m_category; }
    /// Unique among the commands of one frame.
    uint32_t GetID() const { return m_id; }
    /// Of the command's parameters: those stored by another version are refused.
    uint32_t GetVersion() const { return m_version; }

    void SetType(uint32_t module, uint32_t group) { m_module = module, m_group = group; }
    void SetClass(uint32_t commandClass) { m_class = commandClass; }
    void SetCategory(uint32_t category) { m_category = category; }
    void SetID(uint32_t id) { m_id = id; }
    void SetVersion(uint32_t version) { m_version = version; }

    /// Class and category don't count: a command may move to another menu and keep its parameters.
    bool operator==(const CCommandID& other) const {
        return m_group == other.m_group && m_module == other.m_module && m_id == other.m_id &&
               m_version == other.m_version;
    }

private:
    uint32_t m_group = 0, m_module = 0, m_class = 0, m_category = 0, m_id = 0, m_version = 1;
};
static_assert(sizeof(CCommandID) == 24);
