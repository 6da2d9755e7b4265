#include "lumbrey/session/JqExportData.h"

#include "lumbrey/records/Fields.h"

const lumbrey::Fields& JqExportData::fields() const {
    using M = JqExportData;
    static const lumbrey::Fields fields{
        {"resolutionMode", &M::resolutionMode},
        {"aspect", &M::aspect},
        {"bitMode", &M::bitMode},
        {"framerate", &M::framerate},
        {"videoSize", &M::videoSize},
        {"hwencoder", &M::hwencoder},
        {"filePath", &M::filePath},
        {"exportMode", &M::exportMode},
    };
    return fields;
}
