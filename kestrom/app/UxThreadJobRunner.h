#pragma once

#include "kestrom/app/UxJobRunner.h"

class CustomThread;

// A job that is one thread of the engine. It may be started again after a stop.
class KESTROM_API UxThreadJobRunner : public UxJobRunner {
public:
    bool startJob() override;
    void stopJob() override;  // waits for the thread to end

protected:
    std::shared_ptr<CustomThread> job_;  // set once, by the subclass's initialiser
};
