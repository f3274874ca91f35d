#pragma once

#include "zortools/foundation/containers/InstanciatedObject.h"

/// What a parser keeps of a file with the scene it read from it, to update that file later. Copies of the scene share
/// it; when the last of them goes, the parser frees its data.
class CParserSceneInfo : public CInstanciatedObject {
public:
    CParserSceneInfo(bool loading, unsigned parserClass, void* data)
        : m_loading(loading), m_parserClass(parserClass), m_data(data) {}

    bool m_loading;
    unsigned m_parserClass; ///< format class of the parser
    void* m_data;           ///< the parser's alone; null once somebody took it over

private:
    ~CParserSceneInfo() override;
};
