// @vitest-environment jsdom
import { compareWithSearch } from '../../test/searchedTabs'

// Compares as strings: `onboard_logging` and `vtx` pass, `motors` does not.
compareWithSearch((tab) => tab >= 'o')
