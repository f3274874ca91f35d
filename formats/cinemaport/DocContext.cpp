/*
 * Copies a document context so that its maps refer to the copied document.
 */
#include "formats/cinemaport/DocContext.h"

CinemaDocContext CinemaDocContext::Copy() const {
    CinemaDocContext copy;
    copy.fileName = fileName;
    copy.sourceObjects = sourceObjects;
    // Fills copyOfNode, which both loops need; at() throws for a node without a copy.
    copy.document = document->Copy(copy.copyOfNode);
    for (const auto& [id, material] : materialOfId) copy.materialOfId[id] = copy.copyOfNode.at(material);
    for (const auto& [tag, id] : idOfTag) copy.idOfTag[copy.copyOfNode.at(tag)] = id;
    return copy;
}
