#pragma once

// What is peculiar about a container, and FFmpeg doesn't tell. Most have nothing of it.
struct ContainerHabits {
    enum class Times {
        kOfAll,
        kOfPictures,  // the sound has one every few frames
        kOfSome,      // the other pictures and frames of sound follow one another
        kOfDecoding,  // and the header doesn't tell whether pictures are shown in another order
        kOfShowing,   // what FFmpeg makes up for decoding is right only after a probe
        kOfNone,
    };

    const char* name = "";  // one of FFmpeg's short names
    Times times = Times::kOfAll;
    // The length in the header counts from 0 or from the first packet, as its writer liked.
    bool hasVagueLength = false;
    // The length includes the silence that an encoder puts before a song, which isn't played.
    bool countsPadding = false;
    // Only the first byte surely is the beginning: a seek to its time may lead behind it.
    bool needsPlaceOfStart = false;
    // All pictures have one size, so that the length follows from that of the file. For a seek, the
    // reader takes each time for a number of pictures, also one that counts in samples.
    bool countsPictures = false;
    // Once all was read, a seek by what the reader noted of it gives the last packets wrong times.
    bool misnotesEnd = false;
    // Where the end is missing, the reader tells the length of what is left.
    bool forgetsLostEnd = false;
};

// By the names of FFmpeg's reader.
const ContainerHabits& findContainerHabits(const char* readerNames);
